"""Reports violations of EN 16931 in UBL invoices: check_invoice.py FILE..."""
import collections
import sys
import xml.etree.ElementTree as ET
from decimal import ROUND_HALF_UP, Decimal

# The children of an element, in order. * marks required ones.
CATEGORY = "ID* Percent TaxExemptionReason TaxScheme*"
CHILDREN = {
    "Invoice": """CustomizationID* ProfileID ID* IssueDate* DueDate InvoiceTypeCode* Note DocumentCurrencyCode*
        BuyerReference OrderReference ProjectReference AccountingSupplierParty* AccountingCustomerParty* Delivery
        PaymentMeans* PaymentTerms AllowanceCharge TaxTotal* LegalMonetaryTotal* InvoiceLine*""",
    "Party": "EndpointID PartyIdentification PartyName PostalAddress* PartyTaxScheme PartyLegalEntity* Contact",
    "PostalAddress": "StreetName* CityName* PostalZone* Country*",
    "PaymentMeans": "PaymentMeansCode* PayeeFinancialAccount*",
    "TaxTotal": "TaxAmount* TaxSubtotal*",
    "TaxSubtotal": "TaxableAmount* TaxAmount* TaxCategory*",
    "TaxCategory": CATEGORY,
    "ClassifiedTaxCategory": CATEGORY,
    "LegalMonetaryTotal": """LineExtensionAmount* TaxExclusiveAmount* TaxInclusiveAmount* AllowanceTotalAmount
        ChargeTotalAmount PrepaidAmount PayableAmount*""",
    "InvoiceLine": """ID* Note InvoicedQuantity* LineExtensionAmount* InvoicePeriod OrderLineReference AllowanceCharge
        Item* Price*""",
    "Item": "Description Name* SellersItemIdentification CommodityClassification ClassifiedTaxCategory*",
    "Price": "PriceAmount* BaseQuantity AllowanceCharge",
}


def number(parent, path, default="0"):
    return Decimal(parent.findtext(path) or default)


def cents(amount):
    return amount.quantize(Decimal("0.01"), ROUND_HALF_UP)


def rate(parent, path):
    return parent.findtext(f"{path}/ID"), number(parent, f"{path}/Percent")


def charges(parent):
    """Yields the charges of the invoice or of a line, each with its element. Allowances are negative."""
    return [(number(one, "Amount") * (1 if one.findtext("ChargeIndicator") == "true" else -1), one)
            for one in parent.findall("AllowanceCharge")]


def wrong_elements(invoice):
    for one in invoice.iter():
        known = CHILDREN.get(one.tag, "").split()
        places = {name.strip("*"): place for place, name in enumerate(known)}
        names = [child.tag for child in one if child.tag in places and (child.text or len(child))]
        if names != sorted(names, key=places.get):
            yield f"{one.tag} has its elements in another order: {' '.join(names)}"
        yield from (f"{one.tag} lacks {name[:-1]}" for name in known if name[-1] == "*" and name[:-1] not in names)
        if one.tag.endswith("Amount") and (one.get("currencyID") != invoice.findtext("DocumentCurrencyCode")
                                           or one.tag != "PriceAmount" and number(one, ".") != cents(number(one, "."))):
            yield f"{one.tag} has another currency or too many decimals: {one.text}"
        if one.tag.endswith("Category") and (one.findtext("ID") == "S") != (number(one, "Percent") > 0):
            yield f"{one.tag} has a rate that doesn't fit its ID"
    if not invoice.findtext("AccountingSupplierParty/Party/PartyTaxScheme/CompanyID"):
        yield "The seller has no VAT number"
    if not invoice.findtext("DueDate") and not invoice.findtext("PaymentTerms/Note"):
        yield "It doesn't say when to pay"


def sums(invoice):
    """Yields the name of each total, its value, and the correct value."""
    taxable = collections.Counter()
    for line in invoice.findall("InvoiceLine"):
        amount, price = number(line, "LineExtensionAmount"), number(line, "Price/PriceAmount")
        yield "Price", price, abs(price)
        price *= number(line, "InvoicedQuantity") / number(line, "Price/BaseQuantity", "1")
        yield "Line", amount, cents(price + sum(charge for charge, _ in charges(line)))
        taxable[rate(line, "Item/ClassifiedTaxCategory")] += amount
    total, net = invoice.find("LegalMonetaryTotal"), sum(taxable.values())
    yield "Sum of the lines", number(total, "LineExtensionAmount"), net
    for charge, one in charges(invoice):
        taxable[rate(one, "TaxCategory")] += charge
        net += charge
    tax = 0
    subtotals = {rate(one, "TaxCategory"): one for one in invoice.findall("TaxTotal/TaxSubtotal")}
    yield "Rates", sorted(subtotals), sorted(taxable)
    for key, one in subtotals.items():
        yield "Taxable amount", number(one, "TaxableAmount"), taxable[key]
        yield "Tax", number(one, "TaxAmount"), cents(taxable[key] * key[1] / 100)
        tax += number(one, "TaxAmount")
    yield "Sum of taxes", number(invoice, "TaxTotal/TaxAmount"), tax
    yield "Net total", number(total, "TaxExclusiveAmount"), net
    yield "Gross total", number(total, "TaxInclusiveAmount"), net + tax
    yield "Amount to pay", number(total, "PayableAmount"), net + tax - number(total, "PrepaidAmount")


for path in sys.argv[1:]:
    root = ET.parse(path).getroot()
    for element in root.iter():
        element.tag = element.tag.rpartition("}")[2]
    faults = list(wrong_elements(root)) or [f"{name}: {found} instead of {right}" for name, found, right in sums(root)
                                            if found != right]
    print(path.rpartition("/")[2], *faults or ["is right"], sep=": ")
