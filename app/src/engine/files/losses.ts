// What a package loses when its workbook is saved over it. A feature that can't write something back as it was read
// adds a reason here; the user hears of all of them once, before the first save over the file.
import type { Workbook } from '../index.ts'

/** Each gives whole sentences about what would go if the workbook were saved now; they may change with it. */
export const LOSSES: ((wb: Workbook) => readonly string[])[] = [({ importWarnings }) => importWarnings]

/** All that would go, each sentence once. */
export const lossesOf = (wb: Workbook): string[] => [...new Set(LOSSES.flatMap(reason => reason(wb)))]
