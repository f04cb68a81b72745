// The lessons in the order in which they are offered.
import type { Lesson } from '../lesson.ts'
import { DATA_LESSONS } from './data.ts'
import { FIRST_LESSONS } from './first.ts'
import { LOOKS_LESSONS } from './looks.ts'

export const LESSONS: readonly Lesson[] = [...FIRST_LESSONS, ...DATA_LESSONS, ...LOOKS_LESSONS]
