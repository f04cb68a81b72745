// Functions in cells may read the workbook, but not change it: here is what they are kept from.

import type { VObject } from '../language/index.ts'
import { XApplication } from './application.ts'
import { udfBlocked } from './model-object.ts'
import { XRange } from './range/range.ts'

const words = (text: string): ReadonlySet<string> => new Set(text.split(/\s+/))

const APPLICATION_SETS = words('statusbar screenupdating displayalerts enableevents cursor enablecancelkey interactive')
const APPLICATION_CALLS = words('calculate calculatefull calculatefullrebuild ontime goto quit sendkeys onkey undo')

/** Members that change something, whatever object they belong to. */
const CHANGES = words(
  `select activate clearcontents clear clearformats clearcomments clearnotes clearhyperlinks delete insert copy cut paste
  pastespecial autofit merge unmerge filldown fillup fillright fillleft autofill sort autofilter removeduplicates replace
  borderaround addcomment addcommentthreaded show group ungroup texttocolumns consolidate goalseek printout printpreview
  createnames advancedfilter subtotal table flashfill calculate calculatefull calculatefullrebuild move protect unprotect
  showalldata circleinvalid clearcircles saveas savecopyas save close add add2 addshape addtextbox addchart addchart2
  addpicture addformcontrol addlabel addline addconnector apply refresh refreshall goto ontime quit sendkeys onkey undo
  modify unlist resize addcolorscale adddatabar addiconsetcondition setfirstpriority setlastpriority applyfilter setrange
  additem removeallitems follow adduniquevalues addtop10 addaboveaverage incrementleft incrementtop scalewidth scaleheight
  zorder followhyperlink showlevels insertindent dirty`,
)

/** Raises an error where a function in a cell would change the workbook. The name of a default member is empty. */
export function guardCell(object: VObject, member: string, isSet: boolean): void {
  if (object instanceof XApplication) {
    if (isSet ? !APPLICATION_SETS.has(member) : APPLICATION_CALLS.has(member)) throw udfBlocked()
    return
  }
  if (isSet) throw udfBlocked()
  if (CHANGES.has(member) && !(member === 'resize' && object instanceof XRange)) throw udfBlocked()
}
