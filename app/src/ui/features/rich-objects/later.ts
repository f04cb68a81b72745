// All that loads with the first equation, diagram, map, signature line, file or 3D model.
import { equations } from './equation.ts'
import { files } from './files.ts'
import { maps } from './maps.ts'
import { models } from './models.ts'
import { refreshing } from './refreshing.ts'
import { screenshots } from './screenshots.ts'
import { signatures } from './signature.ts'
import { diagrams } from './smartart.ts'

export { canDraw, draw, finer } from './painting.ts'
export { keepCurrent } from './refreshing.ts'

export const operations = {
  ...refreshing,
  ...equations,
  ...diagrams,
  ...maps,
  ...signatures,
  ...files,
  ...screenshots,
  ...models,
}
export type RichOperations = typeof operations
