# Prints the numbers of p.pdf that aren't at their own position, where amounts end, and the words between them.
pdftotext -bbox p.pdf - | sed -n 's/.*xMin="\([0-9.]*\)".*xMax="\([0-9.]*\)".*>\(.*\)<.*/\3 \1 \2/p' | awk '
  /^[0-9]+ / { n++; if (($1 - $2) ^ 2 > 1) print $1 " stands at " $2 }
  /^[0-9,]+[.]/ { print $1 " ends at " int($3 + 0.5) }
  /^[a-z]/ { print $1 }
  END { print n " numbers" }' | sort
