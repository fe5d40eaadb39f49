/* The same ledger by a C program on libharu: ledger FILE PAGES */
#include <hpdf.h>
#include <stdio.h>
#include <stdlib.h>

static void show(HPDF_Page page, float x, float y, const char *text) {
  HPDF_Page_BeginText(page);
  HPDF_Page_TextOut(page, x, y, text);
  HPDF_Page_EndText(page);
}

int main(int count, char **words) {
  const int pages = count > 2 ? atoi(words[2]) : 0;
  HPDF_Doc document = HPDF_New(NULL, NULL);
  HPDF_SetCompressionMode(document, HPDF_COMP_ALL);
  HPDF_Font font = HPDF_GetFont(document, "Courier", "CP1252");
  for (int number = 1; number <= pages; ++number) {
    HPDF_Page page = HPDF_AddPage(document);
    HPDF_Page_SetWidth(page, 612);
    HPDF_Page_SetHeight(page, 792);
    HPDF_Page_SetFontAndSize(page, font, 12);
    for (int line = 1; line <= 60; ++line) {
      const int row = number * 60 + line;
      const float y = 792 - 18 - 12 * line;
      char text[40];
      snprintf(text, sizeof text, "%08d", row);
      show(page, 18, y, text);
      snprintf(text, sizeof text, "Account %d", row % 997);
      show(page, 104.4f, y, text);
      snprintf(text, sizeof text, "%12.2f", row * 1.25);
      show(page, 306, y, text);
      snprintf(text, sizeof text, "%12.2f", row * 0.75);
      show(page, 450, y, text);
    }
  }
  HPDF_SaveToFile(document, words[1]);
  HPDF_Free(document);
  return 0;
}
