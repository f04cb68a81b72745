// Everything the host can do for a window, one service a line. See `requests.ts` for how to add one.
import { arrange } from './arrange.ts'
import { files } from './files.ts'
import { recovery } from './recovery.ts'
import type { Service } from './requests.ts'
import { settings } from './settings.ts'
import { updates } from './updates.ts'

export const services: Service[] = [files, settings, recovery, arrange, updates]
