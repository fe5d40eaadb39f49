set terminal pngcairo size 800,600
set output "picture.png"
plot "lines" using 1 with lines
