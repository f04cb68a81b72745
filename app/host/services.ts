// Everything the host can do for a window, one service a line. See `requests.ts` for how to add one.
import { ai } from './ai.ts'
import { arrange } from './arrange.ts'
import { clipboard } from './clipboard.ts'
import { dataSources } from './data-sources/index.ts'
import { files } from './files.ts'
import { macroFiles } from './fs-steps.ts'
import { printing } from './printing.ts'
import { recovery } from './recovery.ts'
import type { Service } from './requests.ts'
import { settings } from './settings.ts'
import { shell } from './shell.ts'
import { thesaurus } from './thesaurus/index.ts'
import { updates } from './updates.ts'
import { voice } from './voice/index.ts'

export const services: Service[] = [
  files,
  settings,
  recovery,
  arrange,
  updates,
  macroFiles,
  clipboard,
  shell,
  printing,
  thesaurus,
  voice,
  ai,
  dataSources,
]
