// The window with the video of a lesson. The videos are shipped beside the page; `data/videos.ts` makes them.
import type { App } from '../../app.ts'
import { el } from '../../widgets/index.ts'
import type { Lesson } from './lesson.ts'

const VIDEOS = 'learn/videos/'
/** Pixels. */
const WIDTH = 960

/** How a video ended: its viewer wants to try the lesson or closed it, or it could not be shown. */
export type VideoEnd = 'try' | 'closed' | 'missing'

/** Shows the video of a lesson until its viewer is done with it. */
export async function showVideo({ dialogs }: App, { id, title }: Lesson): Promise<VideoEnd> {
  const file = await fetch(`${VIDEOS}${id}.mp4`).catch(() => null)
  if (!file?.ok) return 'missing'
  // From memory, where every moment of it is in reach.
  const address = URL.createObjectURL(await file.blob())
  const video = el('video', { class: 'lessonVideo', 'aria-label': title, src: address, controls: true, autoplay: true })
  const tryIt = { label: 'Try it yourself', primary: true, value: 'try' } as const
  const { dlg, close, promise } = dialogs.modal<VideoEnd>(title, video, [tryIt], { width: WIDTH })
  const around = dlg.parentElement
  around?.addEventListener('click', ({ target }) => target === around && close('closed'))
  video.addEventListener('error', () => close('missing'))
  const end = await promise
  URL.revokeObjectURL(address)
  return end === 'try' || end === 'missing' ? end : 'closed'
}
