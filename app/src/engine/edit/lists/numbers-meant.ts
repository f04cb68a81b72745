// What the whole numbers of a column are by their heading: amounts, or names of something, such as those of invoices and
// rooms, which nobody adds up.
import { spaced } from '../../core/texts.ts'

const ID = /#|\b(id|no|num|number|code|zip|postal|phone|account|invoice|order|job|ticket|ref\w*)\b/i
/** "Invoice Amount" and "Number of Visits" name nothing. */
const QUANTITY =
  /\b(amount|total|sum|cost|costs|value|price|sales|revenue|profit|balance|quantity|qty|units|items|pieces|pcs|hours|days|nights|minutes|calls|visits|guests|people|persons|tickets|orders|goals|points|count|fee|fees|paid|due|size|volume|weight|score)$|(#|\b(no|num|number)\b)\.? of\b/i
/** These name something even when they repeat. */
const NAMING =
  /(#|\b(id|code|key|no|number|zip|postcode|phone|order|plot|rank|room|ward|zone|sku|ean|upc|isbn|ref|nr|badge))$/i

/** What a heading says of the whole numbers below it; null when it says nothing. */
export function numbersMeant(heading: string, areDifferent: boolean): 'names' | 'amounts' | null {
  const words = spaced(heading).replace(/\s*[([].*$/, '')
  if (NAMING.test(words)) return 'names'
  if (QUANTITY.test(words)) return 'amounts'
  return areDifferent && ID.test(heading) ? 'names' : null
}
