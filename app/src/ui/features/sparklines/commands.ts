// Commands on sparklines.
import { call, dialog } from '../../window/calls.ts'
import type { CommandRow } from '../../window/commands.ts'

export const commands: readonly CommandRow[] = [
  {
    id: 'sparkLine',
    label: 'Line Sparkline',
    icon: 'sparkline',
    does: dialog('sparklines', 'line'),
    keywords: 'sparkline mini chart trend cell',
  },
  {
    id: 'sparkColumn',
    label: 'Column Sparkline',
    icon: 'sparkColumn',
    does: dialog('sparklines', 'column'),
    keywords: 'sparkline mini chart cell',
  },
  {
    id: 'sparkWinLoss',
    label: 'Win/Loss Sparkline',
    icon: 'sparkWinLoss',
    does: dialog('sparklines', 'winloss'),
    keywords: 'sparkline win loss cell',
  },
  { id: 'sparkClear', label: 'Clear Sparklines', icon: 'clear', does: call('clearSparklines') },
]
