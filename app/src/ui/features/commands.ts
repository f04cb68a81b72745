// Every command and menu of the program, and the ribbon's contextual tabs. They are there from the start; the code
// behind many of them loads later.
import { addContextTabs } from '../frame/ribbon/context-tabs.ts'
import { addCommands, addMenus, type CommandRow, type MenuRow } from '../window/commands.ts'
import * as analysis from './analysis/commands.ts'
import * as charts from './charts/commands.ts'
import { tabs as chartTabs } from './charts/ribbon.ts'
import * as clipboard from './clipboard/commands.ts'
import { COMMAND_ORDER } from './command-order.ts'
import { ruleMenus } from './conditional-formats/menus.ts'
import * as dataModel from './data-model/commands.ts'
import * as drawing from './drawing/commands.ts'
import { tabs as objectTabs } from './drawing/ribbon.ts'
import * as entry from './entry/commands.ts'
import * as files from './files/commands.ts'
import * as fill from './fill/commands.ts'
import * as find from './find/commands.ts'
import * as format from './format/commands.ts'
import { formatMenus } from './format/menus.ts'
import * as formulas from './formulas/commands.ts'
import * as help from './help/commands.ts'
import * as ink from './ink/commands.ts'
import * as lists from './lists/commands.ts'
import * as macros from './macros/commands.ts'
import * as page from './page/commands.ts'
import * as pivots from './pivots/commands.ts'
import { tabs as pivotTabs } from './pivots/ribbon.ts'
import * as protection from './protection/commands.ts'
import * as queries from './queries/commands.ts'
import { tabs as queryTabs } from './queries/ribbon.ts'
import * as review from './review/commands.ts'
import * as richObjects from './rich-objects/commands.ts'
import * as rowsColumns from './rows-columns/commands.ts'
import * as sheets from './sheets/commands.ts'
import * as sparklines from './sparklines/commands.ts'
import * as tables from './tables/commands.ts'
import { tabs as tableTabs } from './tables/ribbon.ts'
import * as themes from './themes/commands.ts'
import * as view from './view/commands.ts'
import * as windows from './windows/commands.ts'
import * as xml from './xml/commands.ts'

interface Offered {
  commands: readonly CommandRow[]
  menus?: { readonly [id: string]: MenuRow }
}

const FEATURES: readonly Offered[] = [
  analysis,
  charts,
  clipboard,
  dataModel,
  drawing,
  entry,
  files,
  fill,
  find,
  format,
  formulas,
  help,
  ink,
  lists,
  macros,
  page,
  pivots,
  protection,
  queries,
  review,
  richObjects,
  rowsColumns,
  sheets,
  sparklines,
  tables,
  themes,
  view,
  windows,
  xml,
]

/** In the order in which they stand on the ribbon. */
const CONTEXT_TABS = [...pivotTabs, ...tableTabs, ...queryTabs, ...chartTabs, ...objectTabs]

export function installCommands(): void {
  const place = new Map(COMMAND_ORDER.map((id, i) => [id, i]))
  const rows = FEATURES.flatMap(({ commands }) => commands)
  addCommands(rows.toSorted((a, b) => (place.get(a.id) ?? place.size) - (place.get(b.id) ?? place.size)))
  for (const { menus } of FEATURES) addMenus(menus ?? {})
  addMenus(formatMenus)
  addMenus(ruleMenus)
  addContextTabs(CONTEXT_TABS)
}
