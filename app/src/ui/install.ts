// The features of a window in the order in which they are installed: one that changes an operation of another comes
// after it. Who runs first when several change the same one stands in `order.ts`.

import type { App } from './app.ts'
import { installAddins } from './features/analysis/index.ts'
import { installDataTools } from './features/analysis/later.ts'
import { installSolver } from './features/analysis/solver/index.ts'
import { installCharts } from './features/charts/index.ts'
import { installCommands } from './features/commands.ts'
import { installControls } from './features/controls/kinds.ts'
import { installModel } from './features/data-model/index.ts'
import { installDevTools } from './features/developer/index.ts'
import { installVoice } from './features/dictation/index.ts'
import { installObjects } from './features/drawing/index.ts'
import { installEntry } from './features/entry/index.ts'
import { installClosing } from './features/files/closing.ts'
import { installGoTo } from './features/find/go-to.ts'
import { installR1C1 } from './features/formulas/r1c1.ts'
import { installActions } from './features/index.ts'
import { installDraw } from './features/ink/index.ts'
import { installVba } from './features/macros/index.ts'
import { installPageLayout } from './features/page-layout/index.ts'
import { installPivots } from './features/pivots/index.ts'
import { installProtect } from './features/protection/index.ts'
import { installSensitivity } from './features/protection/labels.ts'
import { installQueries } from './features/queries/index.ts'
import { installProofing } from './features/review/proofing.ts'
import { installRich } from './features/rich-objects/index.ts'
import { installSheetGroup } from './features/sheets/sheet-groups.ts'
import { installSlicers } from './features/slicers/index.ts'
import { installTables } from './features/tables/index.ts'
import { installThemes } from './features/themes/index.ts'
import { installViewTools } from './features/view/index.ts'
import { installContextMenus } from './frame/context-menus.ts'
import { installChrome } from './frame/index.ts'
import { installSheetTabs } from './frame/sheet-tabs/index.ts'
import { installAnchors } from './sheet/anchors.ts'
import { installRowFitting } from './sheet/fitting/rows.ts'
import { installHover } from './sheet/hover/index.ts'
import { installKeys } from './sheet/keys/index.ts'
import { installKeyTarget } from './sheet/keys/target.ts'
import { installSelection } from './sheet/selection/index.ts'
import { installPanes } from './widgets/panes.ts'
import { installOpenTexts } from './window/open-texts.ts'
import { installOptions } from './window/options.ts'
import { installStart } from './window/start.ts'
import { installUndo } from './window/undo/index.ts'

type Installer = (app: typeof App) => void

/** The window itself: what no feature can do without. */
const SHELL: readonly Installer[] = [
  installCommands,
  installStart,
  installOpenTexts,
  installOptions,
  installUndo,
  installRowFitting,
  installEntry,
  installClosing,
  installSelection,
  installGoTo,
  installKeys,
  installKeyTarget,
  installChrome,
  installSheetTabs,
  installContextMenus,
  installHover,
  installPanes,
  installAnchors,
]

const FEATURES: readonly Installer[] = [
  installActions,
  installCharts,
  installTables,
  installPivots,
  installModel,
  installDataTools,
  installObjects,
  installThemes,
  installViewTools,
  installSlicers,
  installQueries,
  installVba,
  installAddins,
  installSolver,
  installVoice,
  installSensitivity,
  installProtect,
  installDraw,
  installPageLayout,
  installR1C1,
  installRich,
  installProofing,
  installDevTools,
  installControls,
  installSheetGroup,
]

/** Gives the application object everything it can do; once, before it is made. */
export function installAll(app: typeof App): void {
  for (const install of SHELL) install(app)
  for (const install of FEATURES) install(app)
}
