/* The ledger of ledger.bas with libharu: ledger FILE PAGES */
#include <hpdf.h>
#include <stdio.h>
#include <stdlib.h>

/* Formats an amount as 1,234.50. */
static const char *amount(char *text, long hundredths) {
  char digits[20];
  const int length = sprintf(digits, "%ld.%02ld", hundredths / 100, hundredths % 100);
  int at = 0;
  for (int i = 0; i < length; ++i) {
    /* Puts a comma wherever a multiple of three digits remains before the point. For 123450, the
       digits are 1234.50 with length 7, so the comma comes before index 1. */
    if (i > 0 && i < length - 3 && (length - 3 - i) % 3 == 0) text[at++] = ',';
    text[at++] = digits[i];
  }
  text[at] = 0;
  /* Returning the caller's buffer lets two calls stand in one argument list, each with a buffer of
     its own. */
  return text;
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
      const long row = number * 60 + line;
      char text[80], paid[30], due[30];
      snprintf(text, sizeof text, "%08ld  Account %03ld%14s%14s", row, row % 997,
               amount(paid, row * 125), amount(due, row * 75));
      HPDF_Page_BeginText(page);
      HPDF_Page_TextOut(page, 18, 792 - 18 - 12 * line, text);
      HPDF_Page_EndText(page);
    }
  }
  HPDF_SaveToFile(document, words[1]);
  HPDF_Free(document);
  return 0;
}
