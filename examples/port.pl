#!/usr/bin/perl
# Ports a program of another BASIC that has line numbers: perl port.pl old.bas >new.bas
#
# Where the same word means something else, such as INT of -2.5, a function at the program's end does what it did there.
# LOAD "new.bas" tells which lines are left to do.
use strict;
use warnings;

my $true = -1;    # what a comparison gives there. On an Apple, Atari or Sinclair that is 1
my $zone = 14;    # how many columns a comma leads on in PRINT

my %functions = (
    'FNEXP'    => '(LOCAL X)=2.718281828459^X',
    'FNINT'    => '(LOCAL X)=INT(X)-(INT(X)>X)',
    'FNLOG'    => '(LOCAL X)=LOG(X)*2.302585092994',
    'FNPART$'  => '(LOCAL A$,LOCAL I,LOCAL J)=MID(A$,I,MAX(J-I+1,0))',
    'FNRIGHT$' => '(LOCAL A$,LOCAL N)=MID(A$,MAX(LEN(A$)+1-N,1))',
    'FNSTR$'   => '(LOCAL X)=MID(" ",1,X>=0)+STR(X)',
    'FNTAB'    => '(LOCAL X)=MAX(INT(X),COL(0))',
    'FNUSING$' => '(LOCAL X,LOCAL M$)=STR(X:TBL(X<0,M$,"-"+REPLACE(M$,"#","",1)))',
    'FNVAL'    => '(LOCAL A$)=NUM(MID(A$,1,MATCH(A$,"^ *([-+]?[0-9.]+)?")*MATCH_LENGTH))',
    'FNZONE'   => "=COL(0)+$zone-MOD(COL(0),$zone)",
);
my %names = qw(
    ATN ATAN CHR$ CHR EXP FNEXP FIX INT INT FNINT LCASE$ LOWER LOG FNLOG MID$ MID RIGHT$ FNRIGHT$ SPACE$ DIM SPC DIM
    STR$ FNSTR$ STRING$ DIM UCASE$ UPPER VAL FNVAL
);

# They hold a group each, so all others have names.
my $inner = qr/(?:[^()]++|(\((?:[^()]++|(?-1))*+\)))*+/;    # what parentheses hold
my $value = qr/(?:[\w.]+\$?(?:\($inner\))?|\($inner\))/;
my $item  = qr/(?:[^(),;]++|\($inner\))++/;                 # of a list

my @texts;                                                  # {3} stands for the third one
my $has_parts = 0;                                          # A$(2,4) is a part of A$, not one of several texts

sub text { push @texts, $_[0]; return "{$#texts}" }

sub items {
    my ($list) = @_;
    my @items;
    push @items, $+{item} while $list =~ /(?<item>$item)/g;
    return @items;
}

# AND comes before OR.
sub ranked {
    my ($condition) = @_;
    $condition =~ s/\((?<inner>$inner)\)/'(' . ranked($+{inner}) . ')'/ge;
    my @parts;
    push @parts, $+{part} while $condition =~ /\G(?:\bOR\b)?(?<part>(?:(?!\bOR\b)[^()]|\($inner\))+)/g;
    return $condition if @parts < 2;
    return join 'OR', map { /\bAND\b/ ? s/^(\s*)(.*?)(\s*)$/$1($2)$3/r : $_ } @parts;
}

# What PRINT USING makes of the values. The mask begins anew when they are more.
sub masked {
    my ($mask, @values) = @_;
    my ($between, @shown) = '';
    while (@values && $mask =~ /\\ *\\|[!&#]/) {
        while ($mask =~ /(?<text>\\ *\\|!)|(?<whole>&)|(?<number>[*\$]*#[#,]*(?:\.#*)?-?)|(?<other>.)/g) {
            my %field = %+;
            if (defined $field{other}) { $between .= $field{other}; next }
            last if !@values;
            push @shown, text($between) if $between ne '';
            $between = '';
            my $shown = shift @values;
            $shown = "PAD($shown," . length($field{text}) . ')' if $field{text};
            if (my $digits = $field{number}) {
                $digits =~ s/^\*\*/*#/;
                $digits =~ s/\$\$/\$#/;
                $digits =~ s/#(?=[^#]*(\.|$))/0/;
                $digits =~ s/(\..*)/$1 =~ tr|#|0|r/e;
                $shown = $digits =~ /-$/ ? "$shown:" . text($digits) : "FNUSING\$($shown," . text($digits) . ')';
            }
            push @shown, $shown;
        }
    }
    push @shown, text($between) if $between ne '';
    return join ',', @shown;
}

# A blank stands behind each number, a comma leads to the next column, and nothing need stand between text and value.
sub printed {
    my ($list) = @_;
    return masked($texts[$1], items($2)) . ($3 && ',') if $list =~ /^\s*USING\s*\{(\d+)\}\s*[;,](.*?)([;,]?)\s*$/;
    $list =~ s/\}\s*(?=[\w({])/};/g;
    $list =~ s/(?<=[\w)\$])\s*(?=\{)/;/g;
    $list =~ s/(?<=[)\$])\s*(?=(?!(?:AND|OR|MOD)\b)\w)/;/g;
    my $ported = '';
    while ($list =~ /\G\s*(?<value>(?:$item)?)(?<sign>[;,]?)/g) {
        my ($shown, $sign) = @+{qw(value sign)};
        last if "$shown$sign" eq '';
        my $is_number = $shown !~ /^[(\s]*(\{|\w+\$|TAB\b|SPC\b|$)/;
        $ported .= $shown;
        $ported .= ',' if $sign && $shown ne '';
        $ported .= text(' ') . ',' if $sign eq ';' && $is_number;
        $ported .= '@(FNZONE),' if $sign eq ',';
    }
    return $ported;
}

# The second value is asked for by two question marks.
sub asked {
    my ($prompt, $list) = @_;
    return join ',', map { my $asked = text($prompt); $prompt = '?? '; "$asked,$_" } items($list);
}

# A comparison counts as -1 where one calculates with it.
sub counted {
    my ($line) = @_;
    my $compared = qr/(?<![\w\$])\((?:[^()<>=]++|\($inner\))*+[<>=]$inner\)/;
    $line =~ s/\b(IF|WHILE|AND|OR|NOT|PRINT)\(/$1 (/g;
    $line =~ s/(?<=[-+*=])\s*(?<it>$compared)|(?<it>$compared)(?=\s*[-+*])/-$+{it}/g;
    return $line =~ s/-\s*-(?=\()/+/gr =~ s/\+\s*-(?=\()/-/gr;
}

# N$(3) is one of several texts, or the part of N$ that begins there.
sub elements {
    my ($line) = @_;
    return $line =~ s{\b(?<name>\w+\$)\((?<places>$inner)\)}{
        my ($name, $places, $is_changed) = ($+{name}, elements($+{places}), $line =~ /^\s*\Q$&\E\s*=/);
        my ($from, $to) = items($places);
        if ($name =~ /^FN/) { "$name($places)" }
        elsif (!$has_parts) { "$name\[$places]" }
        elsif ($line =~ /^\s*DIM\b/) { "$name(0)" }
        elsif (!$to) { "$name($from)" }
        else { $is_changed ? "$name($from,$to-($from)+1)" : "FNPART\$($name,$from,$to)" }
    }ger;
}

sub data {
    my ($values) = @_;
    my $number = qr/[-+]?(?:\d+\.?\d*|\.\d+)(?:E[-+]?\d+)?/i;
    return join ',', map { /^(?:$number|\{\d+\})$/ ? $_ : text($_) } map { s/^\s+|\s+$//gr } split /,/, $values, -1;
}

sub statement {
    local $_ = $_[0] =~ s/^\s+|\s+$//gr;
    return 'DATA ' . data($1) if /^DATA\b(.*)/i;
    $_ = uc;
    s/\b([A-Z]\w*)[!#](?!\w)/$1/g;
    s/\bGO (TO|SUB)\b/GO$1/g;
    s/^\?/PRINT /;
    s/^(?:DEF(?:INT|SNG|DBL|STR)|OPTION BASE|KEY OFF|WIDTH)\b.*//;
    s/^LINE INPUT\s*\{(\d+)\}\s*[;,](.*)/'INPUT ' . asked($texts[$1], $2)/e;
    s/^INPUT\s*\{(\d+)\}\s*([;,])(.*)/'INPUT ' . asked($texts[$1] . ($2 eq ';' && '? '), $3)/e;
    s/^INPUT\b\s*+([^#{].*)/'INPUT ' . asked('? ', $1)/e;
    s/^PRINT\b\s*+([^#].*)/'PRINT ' . printed($1)/e;
    s/^BEEP\b/PRINT 'RB',/;
    s/^(?:CLS|HOME)\b/PRINT 'CS',/;
    s/^LOCATE\s+(?<row>$item),(?<column>$item)$/PRINT \@($+{column}-1,$+{row}-1),/;
    s/^SWAP\s+(?<a>\w+(?<kind>\$?)$item?),\s*(?<b>$item)/KEPT$+{kind}=$+{a}: $+{a}=$+{b}: $+{b}=KEPT$+{kind}/;
    s/\bINSTR\((?<text>$item),\s*(?<part>$item)\)/POS($+{part}=$+{text})/g;
    s/^(IF|WHILE|UNTIL)\b(.*)/$1 . ranked($2)/e;
    s/^(?:GET\s+(\w+\$)|(\w+\$)\s*=\s*INKEY\$)/'ACCEPT ' . ($1 || $2)/e;
    s/^IF\b(.*)\bINKEY\$/ACCEPT KEY\$: IF$1KEY\$/;
    s/^(IF\b.*?)\s*\bGOTO\b/$1 THEN GOTO/;
    s/\bON\s+(.+?)\s*GOTO\s*(.+)/ON $1 GOTO *PROCEED,$2,*PROCEED/;
    s/\bON\s+(.+?)\s*GOSUB\s*(.+)/ON $1 GOSUB NOWHERE,$2,NOWHERE/;
    s/\bREAD\b(?!\s*#)/READ_DATA/;
    s/^NEXT\s+(\w+,.*)/join ': ', map { "NEXT $_" } items($1)/e;
    s/\bDEF\s+FN\s*(\w+\$?)\s*\(([^)]*)\)/"DEF FN$1(" . join(',', map { "LOCAL $_" } items($2)) . ')'/e;
    s/\bNOT\s+((?:(?!\b(?:AND|OR)\b)[^,;])*[^,;\s])/NOT($1)/g;
    s/(?<a>$value)\s*\bAND\s*(?<b>\d+)(?!\s*[-+*\/^<>=.\d])/AND($+{a},$+{b})/g;    # their bits
    s/\s*\bMOD\b\s*/|/g;
    s/(?<a>$value)\s*\\\s*(?<b>$value)/INT($+{a}\/$+{b})/g;
    s/\bRND\s*\([01]\)/RND/g;
    s/(?<before>[=(,<>]|\b(?:PRINT|TO|STEP)\b)\s*-(?=$value\s*\^)/$+{before} 0-/g;    # the power comes first
    $_ = counted($_) if $true == -1;
    s/\bTAB\s*\((?<column>$inner)\)/\@(FNTAB($+{column}))/g;
    1 while s/\bLEFT\$\s*\((?<text>$item),/MID($+{text},1,/;
    s/\b(\w+\$?)\s*\(/($names{$1} || $1) . '('/ge;
    s/^(\w+\$)\(LEN\(\1\)\+1(?:,$item)?\)\s*=/$1=$1+/ if $has_parts;
    return elements($_);
}

# The lines to which a part of the program leads, before it ends.
sub jumps {
    my @jumps;
    for (split /\n/, $_[0]) {
        push @jumps, /\bGOTO (\d+)/g;
        last if !/\bIF\b/ && /\b(?:GOTO|RETURN|END|STOP)\b/;
    }
    return @jumps;
}

# GOTO leaves a loop open that it leads out of. POP closes one, and EXIT_TO the last of them. What stands elsewhere and
# goes back into the loop belongs to it.
sub with_closed_loops {
    my ($program) = @_;
    my (%place, @open, @loops);
    $place{$+{number}} = $-[0] while $program =~ /^(?<number>\d+)/gm;
    while ($program =~ /!.*|\b(?:(?<begin>FOR|WHILE)|(?<end>NEXT|WEND))\b/g) {
        push @open, $-[0] if $+{begin};
        push @loops, [pop @open, $+[0]] if $+{end} && @open;
    }
    return $program =~ s{!.*|\bGOTO (?<number>\d+)|\bRETURN\b}{
        my ($all, $number, $here) = ($&, $+{number}, $-[0]);
        my $there = $number ? $place{$number} // $here : -1;
        my @ways = ($there, map { $place{$_} // () } $number ? jumps(substr $program, $there) : ());
        my $left = grep {
            my ($begin, $end) = @$_;
            $begin < $here && $here < $end && !grep { $begin < $_ && $_ < $end } @ways;
        } @loops;
        $all =~ /^!/ || !$left ? $all : $number ? 'POP; ' x ($left - 1) . "EXIT_TO $number" : 'POP; ' x $left . $all;
    }ger;
}

# Arrays without DIM have the elements 0 to 10 there.
sub missing_arrays {
    my $program = $_[0] =~ s/!.*//gr;
    my %sizes;
    while ($program =~ /\b(?!(?:IF|ON|OR|TO)\b)(?<name>[A-Z][A-Z\d]?\$?)[(\[](?=(?<places>$inner))/g) {
        my ($name, $places) = @+{qw(name places)};
        next if $has_parts && $name =~ /\$/ || $program =~ /\bDIM\b[^;\n]*\b\Q$name\E[(\[]/;
        $sizes{$name} = join ',', map { 10 } items($places =~ s/\].*//sr);
    }
    return map { "DIM $_\[$sizes{$_}]; " } sort keys %sizes;
}

my @source = grep { $_ ne '' } map { s/[\s\x1A]+$//r =~ s/"([^"]*)"?/text($1)/ger } <>;

# Some machines wrote FORI=1TO9. Names have two letters at most there, and no word within.
if (grep { /\bFOR[A-Z]\w?=/i } @source) {
    my $words = join '|', qw(
        RESTORE RETURN GOSUB INPUT PRINT GOTO ELSE NEXT READ STEP STOP THEN AND DEF DIM END FOR GET NOT IF ON OR TO
    );
    s/\b(REM|DATA)(.*)|($words)/$1 ? "$1 $2" : " $3 "/gei for @source;
}
for my $line (grep { /\bDIM\b/i } @source) {
    for my $name ($line =~ /\b(\w+\$)\([^(),]+\)/g) {
        $has_parts ||= grep { !/\bDIM\b/i && /\b\Q$name\E\($item,/i } @source;
    }
}

my (@lines, $last);
for (@source) {
    my $remark = s/[:\s]*\bREM\b\s*(.*)//i || !/\bDATA\b/i && s/[:\s]*'\s*(.*)// ? "! $1" : '';
    my ($number, $statements) = /^\s*(\d*)\s*(.*)/;
    $last = $number if $number;
    my ($ported, $before) = ('', '');
    for my $part (split /(:|\bTHEN\b|\bELSE\b)/i, $statements) {
        if ($part =~ /^(?::|THEN|ELSE)$/i) { $ported .= ' ' . uc($part) . ' ' }
        elsif ($before =~ /^(?:THEN|ELSE)$/i && $part =~ /^\s*(\d+)\s*$/) { $ported .= "GOTO $1" }
        else { $ported .= statement($part) }
        $before = $part;
    }
    $ported =~ s/\s*:(?!\{)\s*/; /g;    # in front of a mask it is a colon here, too
    $ported =~ s/\s+$//;
    $ported =~ s/\s+/ /g;
    push @lines, join ' ', grep { $_ ne '' } $number, $ported, $remark;
}
my $program = with_closed_loops(join "\n", @lines);
my $beginning = join '', 'PRECISION 6; ', missing_arrays($program);
$program =~ s/^(\d*) /$1 $beginning/;
my @ending = 'END';
push @ending, 'NOWHERE: RETURN' if $program =~ /\bNOWHERE\b/;
push @ending, map { "DEF $_$functions{$_}" } grep { $program =~ /\b\Q$_\E(?![\w\$])/ } sort keys %functions;
$program .= "\n" . ($last += 10) . " $_" for @ending;
$program =~ s/\{(\d+)\}/"$texts[$1]"/g;
print "$program\n";
