// Commands that change how cells look. Their menus with colours, borders and rules stand in `menus.ts`.

import { BUILTIN_FORMATS } from '../../../engine/format/index.ts'
import { COMMA, CURRENCY } from '../../../engine/styles/accounting.ts'
import type { App } from '../../app.ts'
import { call, dialog } from '../../window/calls.ts'
import { type CommandRow, menu } from '../../window/commands.ts'
import { mergedHere } from './merge.ts'

/** The colour buttons apply the colour that their palettes gave last; null takes the colour away. */
function applyFillColor(app: App): void {
  app.applyStyle({ fill: app.ribbon.swatch('fillColor'), pattern: null, gradient: null }, 'Fill Color')
}
function applyFontColor(app: App): void {
  app.applyStyle({ color: app.ribbon.swatch('fontColor') }, 'Font Color')
}

export const commands: readonly CommandRow[] = [
  {
    id: 'painter',
    label: 'Format Painter',
    icon: 'painter',
    does: call('formatPainter'),
    tip: 'Copy formatting from one place and apply it to another.',
  },
  { id: 'bold', label: 'Bold', icon: 'bold', kbd: 'Ctrl+B', does: call('toggleStyle', 'bold'), shows: { bold: true } },
  {
    id: 'italic',
    label: 'Italic',
    icon: 'italic',
    kbd: 'Ctrl+I',
    does: call('toggleStyle', 'italic'),
    shows: { italic: true },
  },
  {
    id: 'underline',
    label: 'Underline',
    icon: 'underline',
    kbd: 'Ctrl+U',
    does: call('setUnderline', 'single'),
    on: app => Boolean(app.activeStyle().underline),
  },
  { id: 'doubleUnderline', label: 'Double Underline', icon: 'underline', does: call('setUnderline', 'double') },
  {
    id: 'strike',
    label: 'Strikethrough',
    icon: 'strike',
    kbd: 'Ctrl+5',
    does: call('toggleStyle', 'strike'),
    shows: { strike: true },
  },
  { id: 'subscript', label: 'Subscript', icon: 'sub', does: call('toggleStyle', 'sub'), shows: { sub: true } },
  { id: 'superscript', label: 'Superscript', icon: 'sup', does: call('toggleStyle', 'sup'), shows: { sup: true } },
  {
    id: 'growFont',
    label: 'Increase Font Size',
    icon: 'growFont',
    kbd: 'Ctrl+Shift+>',
    does: call('fontSizeStep', 1),
    keywords: 'bigger text larger',
  },
  {
    id: 'shrinkFont',
    label: 'Decrease Font Size',
    icon: 'shrinkFont',
    kbd: 'Ctrl+Shift+<',
    does: call('fontSizeStep', -1),
  },
  { id: 'borders', label: 'Borders', icon: 'borders', does: app => app.applyBorder(app.lastBorder ?? 'bottom') },
  { id: 'fillColor', label: 'Fill Color', icon: 'fill', does: applyFillColor, keywords: 'background color cell color' },
  { id: 'fontColor', label: 'Font Color', icon: 'fontColor', does: applyFontColor },
  { id: 'formatFont', label: 'Format Cells: Font', icon: 'fonts', does: dialog('formatCells', 'font') },
  { id: 'alignTop', label: 'Top Align', icon: 'alignTop', does: call('setVAlign', 'top'), shows: { vAlign: 'top' } },
  {
    id: 'alignMiddle',
    label: 'Middle Align',
    icon: 'alignMiddle',
    does: call('setVAlign', 'middle'),
    shows: { vAlign: 'middle' },
  },
  {
    id: 'alignBottom',
    label: 'Bottom Align',
    icon: 'alignBottom',
    does: call('setVAlign', 'bottom'),
    on: app => (app.activeStyle().vAlign ?? 'bottom') === 'bottom',
  },
  {
    id: 'alignLeft',
    label: 'Align Left',
    icon: 'alignLeft',
    does: call('setAlign', 'left'),
    shows: { hAlign: 'left' },
  },
  {
    id: 'alignCenter',
    label: 'Center',
    icon: 'alignCenter',
    does: call('setAlign', 'center'),
    shows: { hAlign: 'center' },
  },
  {
    id: 'alignRight',
    label: 'Align Right',
    icon: 'alignRight',
    does: call('setAlign', 'right'),
    shows: { hAlign: 'right' },
  },
  { id: 'indentDec', label: 'Decrease Indent', icon: 'indentDec', does: call('stepIndent', -1) },
  { id: 'indentInc', label: 'Increase Indent', icon: 'indentInc', does: call('stepIndent', 1) },
  { id: 'wrap', label: 'Wrap Text', icon: 'wrap', does: call('toggleWrap'), shows: { wrap: true } },
  {
    id: 'mergeCenter',
    label: 'Merge & Center',
    icon: 'merge',
    does: call('merge', 'center'),
    on: app => mergedHere(app) !== undefined,
  },
  { id: 'mergeAcross', label: 'Merge Across', icon: 'merge', does: call('merge', 'across') },
  { id: 'mergeCells', label: 'Merge Cells', icon: 'merge', does: call('merge', 'cells') },
  { id: 'unmerge', label: 'Unmerge Cells', icon: 'merge', does: call('merge', 'unmerge') },
  { id: 'rotCCW', label: 'Angle Counterclockwise', icon: 'orientation', does: call('setRotation', 45) },
  { id: 'rotCW', label: 'Angle Clockwise', icon: 'orientation', does: call('setRotation', -45) },
  { id: 'rotVertical', label: 'Vertical Text', icon: 'orientation', does: call('setRotation', 255) },
  { id: 'rotUp', label: 'Rotate Text Up', icon: 'orientation', does: call('setRotation', 90) },
  { id: 'rotDown', label: 'Rotate Text Down', icon: 'orientation', does: call('setRotation', -90) },
  { id: 'rotNone', label: 'Horizontal Text', icon: 'orientation', does: call('setRotation', 0) },
  {
    id: 'formatAlignment',
    label: 'Format Cell Alignment',
    icon: 'alignLeft',
    does: dialog('formatCells', 'alignment'),
  },
  {
    id: 'accounting',
    label: 'Accounting Number Format',
    icon: 'currency',
    does: call('applyNumFmt', CURRENCY),
    keywords: 'money currency dollar euro pound',
  },
  { id: 'percent', label: 'Percent Style', icon: 'percent', kbd: 'Ctrl+Shift+%', does: call('applyNumFmt', '0%') },
  { id: 'comma', label: 'Comma Style', icon: 'comma', does: call('applyNumFmt', COMMA) },
  { id: 'decInc', label: 'Increase Decimal', icon: 'decInc', does: call('stepDecimals', 1) },
  { id: 'decDec', label: 'Decrease Decimal', icon: 'decDec', does: call('stepDecimals', -1) },
  { id: 'formatNumber', label: 'Format Cells: Number', icon: 'formatCells', does: dialog('formatCells', 'number') },
  {
    id: 'cfMenu',
    label: 'Conditional Formatting',
    icon: 'condFormat',
    does: menu('cfMenu'),
    keywords:
      'icon sets data bars color scales highlight cells greater than less than equal to text that contains duplicate values above average',
  },
  { id: 'cfManage', label: 'Manage Rules...', icon: 'manageRules', does: dialog('cfManager') },
  { id: 'cfNewRule', label: 'New Rule...', icon: 'newRule', does: dialog('cfNewRule') },
  {
    id: 'cfClearSel',
    label: 'Clear Rules from Selected Cells',
    icon: 'clearRules',
    does: call('cfClear', 'selection'),
  },
  { id: 'cfClearSheet', label: 'Clear Rules from Entire Sheet', icon: 'clearRules', does: call('cfClear', 'sheet') },
  { id: 'cellStyles', label: 'Cell Styles', icon: 'cellStyles', does: menu('cellStyles') },
  { id: 'formatCells', label: 'Format Cells...', icon: 'formatCells', kbd: 'Ctrl+1', does: dialog('formatCells') },
  ...BUILTIN_FORMATS.map(({ name, code }) => ({
    id: `fmt${name.replaceAll(' ', '')}`,
    label: `${name} Number Format`,
    icon: 'formatCells',
    does: call('applyNumFmt', code),
  })),
]
