#!/bin/sh
# Runs a program with its own print server, which stores each job and its options in the folder jobs.
# With a third argument, the program uses a connection that fails (line.py).
# The queues are Office (A4, two trays, duplex), Plain, which has no description, and one whose name would choose a
# file.
D=$(pwd)
U=/usr; [ -x $U/sbin/cupsd ] || U=$VLT_ROOT/build/servers/usr  # unpacked only: installing would start it
mkdir -p etc/ppd spool/tmp cache run/certs log bin/backend bin/filter bin/daemon jobs
cat > etc/cupsd.conf <<C
Listen $D/sock
LogLevel warn
PreserveJobFiles No
DefaultAuthType None
Browsing No
<Location />
Order allow,deny
Allow all
</Location>
<Policy default>
<Limit All>
Order deny,allow
</Limit>
</Policy>
C
cat > $D/etc/cups-files.conf <<C
ServerRoot $D/etc
RequestRoot $D/spool
TempDir $D/spool/tmp
CacheDir $D/cache
StateDir $D/run
ServerBin $D/bin
DataDir $U/share/cups
AccessLog $D/log/access
ErrorLog $D/log/error
PageLog $D/log/page
SystemGroup root
User $(id -un | sed s/root/lp/)
Group $(id -gn | sed s/root/lp/)
C
cat > $D/etc/printers.conf <<C
<DefaultPrinter Office>
Info The big one
DeviceURI keep:/office
State Idle
Accepting Yes
</DefaultPrinter>
<Printer Closed>
Info Closed
DeviceURI keep:/closed
State Idle
Accepting No
</Printer>
<Printer Plain>
Info Plain
DeviceURI keep:/plain
State Idle
Accepting Yes
</Printer>
<Printer Desk;FILE=ledger>
Info Desk
DeviceURI keep:/desk
State Idle
Accepting Yes
</Printer>
C
cat > $D/etc/ppd/Office.ppd <<'C'
*PPD-Adobe: "4.3"
*FormatVersion: "4.3"
*FileVersion: "1.0"
*LanguageVersion: English
*LanguageEncoding: ISOLatin1
*PCFileName: "OFFICE.PPD"
*Manufacturer: "Test"
*Product: "(Test)"
*ModelName: "Test"
*ShortNickName: "Test"
*NickName: "Test"
*PSVersion: "(3010.000) 0"
*LanguageLevel: "3"
*ColorDevice: True
*DefaultColorSpace: RGB
*cupsFilter2: "application/pdf application/pdf 0 -"
*OpenUI *PageSize: PickOne
*DefaultPageSize: A4
*PageSize A4: ""
*PageSize Letter: ""
*CloseUI: *PageSize
*OpenUI *PageRegion: PickOne
*DefaultPageRegion: A4
*PageRegion A4: ""
*PageRegion Letter: ""
*CloseUI: *PageRegion
*DefaultImageableArea: A4
*ImageableArea A4: "18 18 577 824"
*ImageableArea Letter: "18 18 594 774"
*DefaultPaperDimension: A4
*PaperDimension A4: "595 842"
*PaperDimension Letter: "612 792"
*OpenUI *InputSlot: PickOne
*DefaultInputSlot: Top
*InputSlot Top: ""
*InputSlot Bottom: ""
*CloseUI: *InputSlot
*OpenUI *Duplex: PickOne
*DefaultDuplex: None
*Duplex None: ""
*Duplex DuplexNoTumble: ""
*Duplex DuplexTumble: ""
*CloseUI: *Duplex
C
cat > $D/bin/backend/keep <<C
#!/bin/sh
[ \$# -eq 0 ] && exit 0
cat "\${6:--}" >> $D/jobs/\$1.data
echo "\$4 \$3 \$5" > $D/jobs/\$1.options
exit 0
C
chmod 0700 $D/bin/backend/keep; ln -sf $U/lib/cups/daemon/* $D/bin/daemon/
cat > start.sh <<C
LD_LIBRARY_PATH=$(echo $U/lib/*-linux-gnu) $U/sbin/cupsd -f -c $D/etc/cupsd.conf -s $D/etc/cups-files.conf 2>>$D/log/out &
echo \$! > $D/pid
for i in 1 2 3 4 5 6 7 8 9 10; do [ -S $D/sock ] && break; sleep 0.2; done
C
printf 'kill $(cat pid); while grep -q "^State:.[^Z]" /proc/$(cat pid)/status; do sleep .05; done 2>/dev/null; rm -f sock' > stop.sh
cat > vlt.ini <<C
[printers]
Bills FAX=NUL:
HP LaserJet 4=Plain
[ports]
LPT1=*windev*;Plain
[ssh://me@here]
Trust=1
C
mkdir -p .cups; echo "Dest Office InputSlot=Top" > .cups/lpoptions  # the user's own settings have the lowest priority
trap 'sh stop.sh; [ -z "$line" ] || kill $line' EXIT  # the next server begins without the socket of this one
sh start.sh
[ -z "$3" ] || { python3 line.py & line=$!; while [ ! -S line ]; do sleep .05; done; }
HOME=$D CUPS_SERVER=$D/${3:-sock} VLTINI=$D/vlt.ini "$VLT_BUILD/vltwin" "$1"
# The server delivers jobs asynchronously.
for i in $(seq 50); do [ -e jobs/$2.options ] && break; sleep 0.1; done
