// The picture behind a sheet's cells.
import { kid, tag } from '../../../core/xml.ts'
import type { SheetFeature } from '../features.ts'
import { mediaOf, pictureUrl } from '../pictures.ts'

export const background: SheetFeature = {
  read({ part, rels, getBin, data, warnings }) {
    const path = rels.get(kid(part, 'picture')?.attrs.get('id') ?? '')?.target
    const bytes = path === undefined ? null : getBin(path)
    if (path === undefined || !bytes) return
    const src = pictureUrl(path, bytes)
    if (src) data.background = { src }
    else warnings.add("A sheet background picture uses a format Quintabel can't show and was left out.")
  },
  write: {
    picture({ sheet, out, rels }) {
      const media = sheet.background && mediaOf(sheet.background.src)
      return media ? tag('picture', { 'r:id': out.addMedia(rels, media) }) : ''
    },
  },
}
