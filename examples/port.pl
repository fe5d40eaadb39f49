#!/usr/bin/perl
# Ports a program with line numbers from another BASIC: perl port.pl old.bas >new.bas
#
# Where the same word has another meaning here, such as INT of -2.5, the new program calls a function at its end that
# works as in the old BASIC. LOAD "new.bas" lists the lines that you still have to change.
use strict;
use warnings;

my $true = -1;         # value of a true comparison in the old BASIC. For an Apple, Atari or Sinclair write 1
my $zone = 14;         # width of the columns that commas in PRINT lead to
my $last_zone = 56;    # where the last of these columns begins: a comma there leads to the next line

my %functions = (
    'FNEXP'    => '(LOCAL X)=2.718281828459^X',
    'FNINT'    => '(LOCAL X)=INT(ROUND(X,8))-(INT(ROUND(X,8))>ROUND(X,8))',    # LOG(32)/LOG(2) is 4.9999999999 here
    'FNLOG'    => '(LOCAL X)=LOG(X)*2.302585092994',
    'FNPART$'  => '(LOCAL A$,LOCAL I,LOCAL J)=MID(A$,I,MAX(J-I+1,0))',
    'FNRIGHT$' => '(LOCAL A$,LOCAL N)=MID(A$,MAX(LEN(A$)+1-N,1))',
    'FNSHOWN'  => '(LOCAL X)=ROUND(X,MAX(6-DIGITS(X),0))',                     # six digits
    'FNSTR$'   => '(LOCAL X)=MID(" ",1,X>=0)+STR(ROUND(X,MAX(6-DIGITS(X),0)))',
    'FNTAB'    => '(LOCAL X)=MAX(INT(ROUND(X,8)),COL(0))',
    'FNUSING$' => '(LOCAL X,LOCAL M$)=STR(X:TBL(X<0,M$,"-"+REPLACE(M$,"#","",1)))',
    'FNVAL'    => '(LOCAL A$)=NUM(MID(A$,1,MATCH(A$,"^ *([-+]?[0-9.]+)?")*MATCH_LENGTH))',
    'FNZONE$'  => "=TBL(COL(0)<$last_zone,'LF',@(COL(0)+$zone-MOD(COL(0),$zone)))",
);
my %names = qw(
    ATN ATAN CHR$ CHR EXP FNEXP FIX INT INT FNINT LCASE$ LOWER LOG FNLOG MID$ MID RIGHT$ FNRIGHT$ SPACE$ DIM SPC DIM
    STR$ FNSTR$ STRING$ DIM UCASE$ UPPER VAL FNVAL
);

# Each of these patterns contains a numbered group, so all other groups in patterns that use them have names.
my $inner = qr/(?:[^()]++|(\((?:[^()]++|(?-1))*+\)))*+/;    # the content of parentheses
my $value = qr/(?:[\w.]+\$?(?:\($inner\))?|\($inner\))/;
my $item  = qr/(?:[^(),;]++|\($inner\))++/;                 # an item of a list
my $outside = qr/(?:[^()<>=]++|\($inner\))*+/;              # up to a comparison that isn't in parentheses

my $word = join '|', qw(
    RANDOMIZE RESTORE RETURN GOSUB LPRINT INPUT PRINT COLOR GOTO ELSE NEXT READ STEP STOP THEN WEND AND DEF DIM END FOR
    GET LET NOT IF ON OR TO
);

my @strings;                                                # {3} in a line stands for $strings[3]
my $has_parts = 0;                                          # A$(2,4) is a substring, not an array element
my %has_fraction;                                           # variables and functions that can have decimals
my $remark_of_line =                                        # REMARKABLE is a remark, too, but not REMARK=1
    qr/(?:^|:|\b(?=REM\b))[:\s]*(?:REM\b\s*|(?=REM)(?!\w+\$?\s*(?:\($inner\)\s*)?=))(?<text>.*)/;
my $array = qr/(?!(?:IF|ON|OR|TO)\b)[A-Z][A-Z\d]?\$?/;      # names of arrays without DIM have at most two characters

sub literal { push @strings, $_[0]; return "{$#strings}" }

sub items {
    my ($list) = @_;
    my @items;
    push @items, $+{item} while $list =~ /(?<item>$item)/g;
    return @items;
}

# Returns a string literal, with control characters in hexadecimal: "DONE"+$07$
sub quoted {
    my ($text) = @_;
    $text =~ s/([\x00-\x08\x0A-\x1F\x7F]+)/'"+$' . uc(unpack 'H*', $1) . '$+"'/ge;
    return "\"$text\"" =~ s/^""\+|\+""$//gr;
}

sub is_number { return $_[0] !~ /^[(\s]*(\{|\w+\$|TAB\b|SPC\b|$)/ || $_[0] =~ /^\($outside[<>=]/ }

sub can_have_fraction {
    my $value = $_[0] =~ s/\bINT\s*\($inner\)//gr;
    return $value =~ m{[./^]|\dE-|\b(?:SQR|RND|SIN|COS|TAN|ATN|LOG|EXP|VAL)\b}
        || grep { $has_fraction{$_} } $value =~ /\b([A-Z]\w*)(?![\w\$])/g;
}

# Fills %has_fraction: input can have decimals, and so can variables and functions to which such a value is assigned.
sub find_fractions {
    my ($program) = @_;
    my $is_read = $program =~ /\bDATA\b.*(?:\d\.|\.\d)/ ? 'INPUT|READ' : 'INPUT';
    while ($program =~ /\b(?:$is_read)\b(?<names>[^:\n]*)/g) {
        $has_fraction{$_} = 1 for $+{names} =~ /\b([A-Z]\w*)(?![\w\$])/g;
    }
    my %values;
    my $begin = qr/^|:|\b(?:LET|FOR|DEF|THEN|ELSE)\b/m;
    while ($program =~ /(?:$begin)\s*(?<name>[A-Z]\w*)\s*(?:\($inner\)\s*)?=(?<value>(?:(?!\bELSE\b)[^:\n])*)/g) {
        my ($name, $value) = @+{qw(name value)};
        push @{$values{$name}}, $value =~ s/\bTO\b.*?(?=\bSTEP\b|$)//r;
    }
    while (my @more = grep { !$has_fraction{$_} && grep { can_have_fraction($_) } @{$values{$_}} } keys %values) {
        $has_fraction{$_} = 1 for @more;
    }
}

# The old BASIC truncates subscripts and positions in strings to integers.
sub whole { return join ',', map { is_number($_) && can_have_fraction($_) ? "INT($_)" : $_ } items($_[0]) }

sub with_whole_places {
    my ($line) = @_;
    return $line =~ s{\b(?<name>$array|(?:LEFT|RIGHT|MID|CHR|STRING|SPACE)\$|SPC)\s*\((?<places>$inner)\)}{
        my ($name, $places) = @+{qw(name places)};
        "$name(" . whole(with_whole_places($places)) . ')'
    }ger;
}

# Adds parentheses, since AND has precedence over OR in the old BASIC.
sub ranked {
    my ($condition) = @_;
    $condition =~ s/\((?<inner>$inner)\)/'(' . ranked($+{inner}) . ')'/ge;
    my @parts;
    push @parts, $+{part} while $condition =~ /\G(?:\bOR\b)?(?<part>(?:(?!\bOR\b)[^()]|\($inner\))+)/g;
    return $condition if @parts < 2;
    return join 'OR', map { /\bAND\b/ ? s/^(\s*)(.*?)(\s*)$/$1($2)$3/r : $_ } @parts;
}

# Returns PRINT's list for PRINT USING. If there are more values than fields in the mask, the mask starts again.
sub masked {
    my ($mask, @values) = @_;
    my ($between, @shown) = '';
    while (@values && $mask =~ /\\ *\\|[!&#]/) {
        while ($mask =~ /(?<text>\\ *\\|!)|(?<whole>&)|(?<number>[*\$]*#[#,]*(?:\.#*)?-?)|(?<other>.)/g) {
            my %field = %+;
            if (defined $field{other}) { $between .= $field{other}; next }
            last if !@values;
            push @shown, literal($between) if $between ne '';
            $between = '';
            my $shown = shift @values;
            $shown = "PAD($shown," . length($field{text}) . ')' if $field{text};
            if (my $digits = $field{number}) {
                $digits =~ s/^\*\*/*#/;
                $digits =~ s/\$\$/\$#/;
                $digits =~ s/#(?=[^#]*(\.|$))/0/;
                $digits =~ s/(\..*)/$1 =~ tr|#|0|r/e;
                $shown = $digits =~ /-$/ ? "$shown:" . literal($digits) : "FNUSING\$($shown," . literal($digits) . ')';
            }
            push @shown, $shown;
        }
    }
    push @shown, literal($between) if $between ne '';
    return join ',', @shown;
}

# Returns PRINT's list as it works here. In the old BASIC, a space follows each number, a comma leads to the next
# column, a string and a value need no separator, and a TAB or SPC at the end keeps the cursor on the line.
sub printed {
    my ($list) = @_;
    return masked($strings[$1], items($2)) . ($3 && ',') if $list =~ /^\s*USING\s*\{(\d+)\}\s*[;,](.*?)([;,]?)\s*$/;
    $list =~ s/\}\s*(?=[\w({])/};/g;
    $list =~ s/(?<=[\w)\$])\s*(?=\{)/;/g;
    $list =~ s/(?<=[)\$])\s*(?=(?!(?:AND|OR|MOD)\b)\w)/;/g;
    my $ported = '';
    while ($list =~ /\G\s*(?<value>(?:$item)?)(?<sign>[;,]?)/g) {
        my ($shown, $sign) = @+{qw(value sign)};
        last if "$shown$sign" eq '';
        $shown = "($shown)" if $shown =~ /^$outside[<>=]/;
        my $is_number = is_number($shown);
        $sign ||= ';' if $shown =~ /^(?:TAB|SPC)\b/;
        $ported .= $is_number && can_have_fraction($shown) ? "FNSHOWN($shown)" : $shown;
        $ported .= ',' if $sign && $shown ne '';
        $ported .= literal(' ') . ',' if $sign && $is_number;
        $ported .= 'FNZONE$,' if $sign eq ',';
    }
    return $ported;
}

# The old BASIC asks for the second and each further value with two question marks.
sub asked {
    my ($prompt, $list) = @_;
    return join ',', map { my $asked = literal($prompt); $prompt = '?? '; "$asked,$_" } items($list);
}

# In calculations, a true comparison is -1 in the old BASIC, but 1 here.
sub counted {
    my ($line) = @_;
    my $compared = qr/(?<![\w\$])\($outside[<>=]$inner\)/;
    my $changed = qr/(?!(?:IF|WHILE)\b)(?:(?:LET|DEF)\s+)?\w+\s*(?:\($inner\))?\s*=/;
    $line =~ s/\b(IF|WHILE|AND|OR|NOT|PRINT)\(/$1 (/g;
    $line =~ s/(?<=[-+*=,]|[\w\$]\()\s*(?<it>$compared)|(?<it>$compared)(?=\s*[-+*])/-$+{it}/g;
    $line =~ s/^PRINT \K(?=$compared)/-/;
    $line =~ s/^(?<changed>$changed)(?<it>$outside[<>=].*)/$+{changed}-($+{it})/;
    return $line =~ s/-\s*-(?=\()/+/gr =~ s/\+\s*-(?=\()/-/gr;
}

# N$(3) is an element of an array, or the part of N$ from its third character on.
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
    return join ',', map { /^(?:$number|\{\d+\})$/ ? $_ : literal($_) } map { s/^\s+|\s+$//gr } split /,/, $values, -1;
}

sub statement {
    local $_ = $_[0] =~ s/^\s+|\s+$//gr;
    return 'DATA ' . data($1) if /^DATA\b(.*)/i;
    $_ = with_whole_places(uc);
    s/\b([A-Z]\w*)[!#](?!\w)/$1/g;
    s/\bGO (TO|SUB)\b/GO$1/g;
    s/^\?/PRINT /;
    s/^(?:DEF(?:INT|SNG|DBL|STR)|OPTION BASE|KEY OFF|RANDOMIZE|WIDTH|CLEAR\s+\d+)\b.*//;
    s/^LINE INPUT\s*\{(\d+)\}\s*[;,](.*)/'INPUT ' . asked($strings[$1], $2)/e;
    s/^INPUT\s*\{(\d+)\}\s*([;,])(.*)/'INPUT ' . asked($strings[$1] . ($2 eq ';' && '? '), $3)/e;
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
    s/\bON\s+(.+?)\s*GOTO\s*(.+)/'ON ' . whole($1) . " GOTO *PROCEED,$2,*PROCEED"/e;
    s/\bON\s+(.+?)\s*GOSUB\s*(.+)/'ON ' . whole($1) . " GOSUB NOWHERE,$2,NOWHERE"/e;
    s/\bREAD\b(?!\s*#)/READ_DATA/;
    s/^NEXT\s+(\w+,.*)/join ': ', map { "NEXT $_" } items($1)/e;
    s/\bDEF\s+FN\s*(\w+\$?)\s*\(([^)]*)\)/"DEF FN$1(" . join(',', map { "LOCAL $_" } items($2)) . ')'/e;
    s{\bSTRING\$\s*\((?<count>$item),\s*(?<letter>$item)}{
        my ($count, $letter) = @+{qw(count letter)};
        $letter = is_number($letter) ? "CHR\$($letter)" : "LEFT\$($letter,1)" if $letter !~ /^\{/;
        "STRING\$($count,$letter"
    }ge;
    1 while s/\bNOT\s+(?<it>(?:(?!\s*(?:\b(?:AND|OR)\b|$))(?:[^(),;]|\($inner\)))+)/NOT($+{it})/;
    s/(?<a>$value)\s*\bAND\s*(?<b>\d+)(?!\s*[-+*\/^<>=.\d])/AND($+{a},$+{b})/g;    # bitwise AND
    s/\s*\bMOD\b\s*/|/g;
    s/(?<a>$value)\s*\\\s*(?<b>$value)/INT($+{a}\/$+{b})/g;
    s/\bRND\s*\($inner\)/RND/g;
    s/(?<before>[=(,<>]|\b(?:PRINT|TO|STEP)\b)\s*-(?=$value\s*\^)/$+{before} 0-/g;    # ^ binds more tightly
    $_ = counted($_) if $true == -1;
    s/\bTAB\s*\((?<column>$inner)\)/\@(FNTAB($+{column}))/g;
    1 while s/\bLEFT\$\s*\((?<text>$item),/MID($+{text},1,/;
    s/\b(\w+\$?)\s*\(/($names{$1} || $1) . '('/ge;
    s/^(\w+\$)\(LEN\(\1\)\+1(?:,$item)?\)\s*=/$1=$1+/ if $has_parts;
    s/^PRINT\s*(?=\()/PRINT (0)/;    # PRINT (A) means channel A
    return elements($_);
}

# Pairs each FOR with the next NEXT of the same variable, and each WHILE with its WEND. A FOR or NEXT remains without a
# partner if another FOR of the same variable ends the loop, or if an IF before only one of the two can skip it.
sub find_loops {
    my ($program) = @_;
    my (@loops, @open);
    while ($program =~ /\b(?<word>FOR|NEXT|WHILE|WEND)\b ?(?<values>(?<name>[A-Z]\w*%?)?(?:(?! ELSE\b)[^;\n])*)/g) {
        my ($place, $word, $values) = ($-[0], @+{qw(word values)});
        my $name = $word =~ /^W/ ? 'WHILE' : $+{name} // '';
        my $line = 1 + rindex $program, "\n", $place;
        my $ifs = () = substr($program, $line, $place - $line) =~ /\bIF\b/g;
        my $condition = $ifs && "$line $ifs";
        if ($word =~ /FOR|WHILE/) {
            @open = grep { $word eq 'WHILE' || $_->{name} ne $name } @open;
            push @loops, {name => $name, begin => $place, values => $values, condition => $condition};
            push @open, $loops[-1];
            next;
        }
        my ($loop) = grep { $name ? $_->{name} eq $name : $_->{name} ne 'WHILE' } reverse @open;
        if ($loop && $loop->{condition} eq $condition) {
            $loop->{next} = $place;
            @open = grep { $_ != $loop } @open;
        } else {
            push @loops, {name => $loop ? $loop->{name} : $name, next => $place};
        }
    }
    return @loops;
}

sub is_within {
    my ($loop, $place) = @_;
    return $loop->{begin} < $place && $place <= $loop->{next};
}

# Returns whether a loop can stay FOR and NEXT, which must be nested here, and which a program must enter by FOR. If
# other loops of the same variable are rewritten with GOTO, no GOTO may leave this loop: in the old BASIC, their NEXT
# would then continue it.
sub can_stay {
    my ($loop, $jumps, $has_others) = @_;
    return 0 if !defined $loop->{begin} || !defined $loop->{next};
    for my $jump (@$jumps) {
        my ($is_from, $is_to) = map { is_within($loop, $_) } @{$jump}{qw(from to)};
        return 0 if $is_to && (!$is_from || $jump->{kind} eq 'GOSUB');
        return 0 if $is_from && !$is_to && ($jump->{kind} eq 'ON' || $jump->{kind} eq 'GOTO' && $has_others);
    }
    return 1;
}

# Sets has_goto for the loops that must be rewritten with GOTO.
sub sort_out_loops {
    my ($program, $place, @loops) = @_;
    my @jumps = map { {from => $_->{next}, to => $_->{begin} + 1, kind => 'ON'} }
        grep { defined $_->{begin} && defined $_->{next} } @loops;
    while ($program =~ /\b(?<kind>GOTO|GOSUB) (?<list>[*\w, ]+)/g) {
        my ($from, $kind, $list) = ($-[0], @+{qw(kind list)});
        $kind = 'ON' if $list =~ /^\*/;
        push @jumps, map { {from => $from, to => $_, kind => $kind} } grep { defined } @{$place}{$list =~ /\d+/g};
    }
    my %others;    # the loops with has_goto, by the name of their variable
    my $is_done = 0;
    until ($is_done) {
        $is_done = 1;
        for my $loop (grep { $_->{name} ne 'WHILE' && !$_->{has_goto} } @loops) {
            next if can_stay($loop, \@jumps, $others{$loop->{name}});
            $is_done = 0;
            $loop->{has_goto} = 1;
            push @{$others{$loop->{name}}}, $loop;
            for my $other (@{$others{$loop->{name}}}) {
                push @jumps, map { {from => $_->[0]{next}, to => $_->[1]{begin} + 1, kind => 'ON'} }
                    grep { defined $_->[0]{next} && defined $_->[1]{begin} } [$loop, $other], [$other, $loop];
            }
        }
    }
}

# Returns FOR or NEXT as assignments and a GOTO. {after I 2} is a placeholder for the line after the second FOR of I,
# and {after I} for the lines after each of them.
sub assigned {
    my ($word, $loop, @fors) = @_;
    my $name = $loop->{name};
    my ($to, $by, $at) = map { $name =~ s/%?$/$_/r } qw(_TO _BY _AT);
    my $has_step = grep { $_->{values} =~ /\bSTEP\b/ } @fors;
    if ($word eq 'FOR') {
        my ($first, $last, $step) = $loop->{values} =~ /^(.*?)\s*\bTO\b\s*(.*?)(?:\s*\bSTEP\b\s*(.*))?$/;
        my ($number) = grep { $fors[$_ - 1] == $loop } 1 .. @fors;
        return join('; ', $first, "$to=$last", $has_step ? "$by=" . ($step // 1) : (), @fors > 1 ? "$at=$number" : ())
            . "{after $name $number}";
    }
    my $test = $has_step ? "($to-$name)*$by>=0" : "$name<=$to";
    $test = "$at*($test)" if @fors > 1;
    return "$name=$name+" . ($has_step ? $by : 1) . "; ON $test GOTO *PROCEED,{after $name}";
}

# Moves the statements after such a FOR to a line of their own, and replaces the placeholders.
sub with_lines_after {
    my @lines = split /\n/, $_[0];
    my (@ported, %after);
    while (defined(my $line = shift @lines)) {
        if ($line =~ /^(?<for>(?<number>\d+).*?)\{after (?<name>\S+) \d+\}(?:; )?(?<rest>.*)/) {
            my ($for, $number, $name, $rest) = @+{qw(for number name rest)};
            my ($next) = $lines[0] =~ /^(\d+)/;
            my $after = $rest eq '' ? $next : $number + 1;
            my $is_conditional = $rest ne '' && $for =~ /\bIF\b/;
            $after++ if $is_conditional;
            if ($rest ne '' && $after >= $next) {
                print STDERR "$number: no line number is free after it, where NEXT $name has to lead\n";
                ($for, $after) = ("$for; $rest", "NO_LINE_AFTER_$number");
            } elsif ($rest ne '') {
                unshift @lines, "$after $rest";
                unshift @lines, $number + 1 . " GOTO $next" if $is_conditional;
                $for .= "; GOTO $after" if $is_conditional;
            }
            push @{$after{$name}}, $after;
            $line = $for;
        }
        push @ported, $line;
    }
    return join("\n", @ported) =~ s/\{after (\S+)\}/join ',', @{$after{$1}}/ger;
}

# GOTO and RETURN don't close the loops that they leave. POP closes one loop, and EXIT_TO closes the last one and jumps.
sub with_loops {
    my ($program) = @_;
    my (%place, %loop_at, %fors);
    $place{$+{number}} = $-[0] while $program =~ /^(?<number>\d+)/gm;
    my @loops = find_loops($program);
    sort_out_loops($program, \%place, @loops);
    for my $loop (grep { $_->{has_goto} } @loops) {
        $loop_at{$_} = $loop for grep { defined } @{$loop}{qw(begin next)};
        push @{$fors{$loop->{name}}}, $loop if defined $loop->{begin};
    }
    my @nested = grep { !$_->{has_goto} && defined $_->{begin} && defined $_->{next} } @loops;
    return with_lines_after($program =~ s{\b(?<word>FOR|NEXT)\b(?:(?! ELSE\b)[^;\n])*|\bGOTO (?<number>\d+)|\bRETURN\b}{
        my ($all, $word, $number, $here) = ($&, @+{qw(word number)}, $-[0]);
        my $there = $number ? $place{$number} // $here : -1;
        my $left = grep { is_within($_, $here) && !is_within($_, $there) } @nested;
        my $loop = $loop_at{$here};
        print STDERR "$1: NEXT needs a name, because there is no FOR before it\n"
            if $loop && !$loop->{name} && substr($program, 0, $here) =~ /.*^(\d+)/ms;
        if ($word) { $loop && $fors{$loop->{name}} ? assigned($word, $loop, @{$fors{$loop->{name}}}) : $all }
        elsif (!$left) { $all }
        else { $number ? 'POP; ' x ($left - 1) . "EXIT_TO $number" : 'POP; ' x $left . $all }
    }ger);
}

# Returns a DIM for each array without one, which has the elements 0 to 10 in the old BASIC.
sub missing_arrays {
    my ($program) = @_;
    my %sizes;
    while ($program =~ /\b(?!(?:IF|ON|OR|TO)\b)(?<name>[A-Z][A-Z\d]?\$?)[(\[](?=(?<places>$inner))/g) {
        my ($name, $places) = @+{qw(name places)};
        next if $has_parts && $name =~ /\$/ || $program =~ /\bDIM\b[^;\n]*\b\Q$name\E[(\[]/;
        $sizes{$name} = join ',', map { 10 } items($places =~ s/\].*//sr);
    }
    return map { "DIM $_\[$sizes{$_}]" } sort keys %sizes;
}

my @source;    # the number, statements and remark of each line
for (<>) {
    s/"([^"]*)"?/literal($1)/ge;
    tr/\x00-\x08\x0A-\x1F\x7F//d;
    my ($number, $code) = /^\s*(\d*)\s*(.*?)\s*$/;
    my $remark = '';
    $remark = "! $+{text}"
        if $code =~ s/$remark_of_line//i || $code !~ /\bDATA\b/i && $code =~ s/[:\s]*'\s*(?<text>.*)//;
    push @source, [$number, $code, $remark] if "$number$code$remark" ne '';
}

# Some machines allowed FORI=1TO9. Their names have at most two characters and contain no keyword. Others allowed 1TO 9.
my $is_joined = grep { /\bFOR[A-Z]\w?=|\d(?:$word)[A-Z]/i } map { $_->[1] =~ s/\bDATA.*//ir } @source;
my $joined = $is_joined ? qr/$word/i : qr/\b(?:GOTO|GOSUB|THEN|ELSE|TO|AND|OR)(?=\d)|(?<=\d)(?:$word)\b/i;
$_->[1] =~ s/\bDATA(.*)|($joined)/$2 ? " $2 " : "DATA $1"/gie for @source;

my $listing = join "\n", map { uc $_->[1] } @source;
for my $list ($listing =~ /\bDIM\b([^:\n]*)/g) {
    for my $name ($list =~ /\b([A-Z]\w*\$?)\s*\(/g) {
        $array = qr/\b\Q$name\E|$array/;
        $has_parts ||= $name =~ /\$/ && $list =~ /\Q$name\E\s*\([^(),]+\)/
            && $listing =~ /^(?!.*\bDIM\b).*\b\Q$name\E\($item,/m;
    }
}
find_fractions($listing);

my (@lines, @definitions, %remarks);
my %is_taken = map { $_->[0] => 1 } @source;
my $last = 0;
for (@source) {
    my ($number, $statements, $remark) = @$_;
    $number ||= $last + 1;
    if (!$_->[0] && $is_taken{$number}) {
        print STDERR "$last: no line number is free after it for $statements\n" if $statements ne '';
        push @{$remarks{$last || $number}}, $remark;
        next;
    }
    my ($ported, $before) = ('', '');
    for my $part (split /(:|\bTHEN\b|\bELSE\b)/i, $statements) {
        if ($part =~ /^(?::|THEN|ELSE)$/i) { $ported .= ' ' . uc($part) . ' ' }
        elsif ($before =~ /^(?:THEN|ELSE)$/i && $part =~ /^\s*(\d+)\s*$/) { $ported .= "GOTO $1" }
        else { $ported .= statement($part) }
        $before = $part;
    }
    $ported =~ s/\s*:(?!\{)\s*/; /g;    # before a mask, the colon stays
    $ported =~ s/\s+$//;
    $ported =~ s/\s+/ /g;
    push @definitions, $1 while $ported =~ s/\b(DEF FN[^;]*); //;    # a DEF must end its line
    push @lines, "$number $ported";
    push @{$remarks{$number}}, $remark;
    $last = $number;
}
my $program = with_loops(join "\n", @lines, map { ($last += 10) . " $_" } 'END', @definitions);
my $beginning = join '; ', 'PRECISION 10', missing_arrays($program);
# On a line of its own if possible: otherwise, a GOTO to the first line of the listing would clear the arrays.
$program =~ s/^([01]) /$1 $beginning; / || $program =~ s/^(\d+)/$1 - 1 . " $beginning\n$1"/e;
my @ending = ('NOWHERE: RETURN') x ($program =~ /\bNOWHERE\b/);
push @ending, map { "DEF $_$functions{$_}" } grep { $program =~ /\b\Q$_\E(?![\w\$])/ } sort keys %functions;
$program .= "\n" . ($last += 10) . " $_" for @ending;
$program =~ s/^(?<number>\d+).*?\K *$/join '', map { $_ && " $_" } @{$remarks{$+{number}}}/gme;
$program =~ s/\{(\d+)\}/quoted($strings[$1])/ge;
print "$program\n";
