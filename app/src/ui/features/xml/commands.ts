// Commands on XML data.

import type { App } from '../../app.ts'
import { call } from '../../window/calls.ts'
import type { CommandRow } from '../../window/commands.ts'
import { PANE } from './index.ts'

function toggleXmlSource(app: App): void {
  if (app.isPaneOpen(PANE)) app.closeXmlSource()
  else void app.xmlSourcePane()
}

export const commands: readonly CommandRow[] = [
  {
    id: 'xmlSource',
    label: 'Source',
    fullName: 'XML Source',
    icon: 'xmlSource',
    does: toggleXmlSource,
    tip: 'The XML Source pane: map XML elements to cells.',
    keywords: 'xml source map schema elements',
  },
  {
    id: 'xmlMap',
    label: 'Map Properties',
    icon: 'xmlMap',
    does: call('xmlMapPropsDialog'),
    keywords: 'xml map properties',
  },
  {
    id: 'xmlImport',
    label: 'Import',
    fullName: 'Import XML',
    icon: 'getData',
    does: call('xmlImport'),
    tip: 'Import an XML data file.',
    keywords: 'xml import',
  },
  {
    id: 'xmlExport',
    label: 'Export',
    fullName: 'Export XML',
    icon: 'export',
    does: call('xmlExport'),
    tip: 'Export the mapped cells as an XML file.',
    keywords: 'xml export',
  },
]
