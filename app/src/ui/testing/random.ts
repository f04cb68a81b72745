// Tests that try much at random do the same for a seed: a failure can be looked at again.
import { randomFrom } from '../../engine/analysis/random-numbers.ts'

/** Draws whole numbers from 0 up to the number of sides, that one left out. */
export function dice(seed: number): (sides: number) => number {
  const random = randomFrom(seed)
  return sides => Math.floor(random() * sides)
}
