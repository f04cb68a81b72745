// Makes the shipped videos of the lessons, by filming how each one plays in the window's page. Run
// `node data/videos.ts` after a lesson or the look of the window has changed, or name the lessons to film again. It
// needs the program `ffmpeg`.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { openPage } from '../app/e2e/page.ts'

const FOLDER = join(import.meta.dirname, '../app/src/ui/data/videos')
const SIZE = { width: 1120, height: 700 }
/** Pictures per second. */
const RATE = 12
/** Lessons that are filmed at the same time. */
const CAMERAS = 4

const PICTURES = `-f image2pipe -c:v mjpeg -framerate ${RATE} -i -`
/** Small, for the page moves little. */
const VIDEO = '-c:v libvpx-vp9 -crf 40 -b:v 0 -deadline realtime -cpu-used 7 -row-mt 1 -pix_fmt yuv420p'

/** What turns the pictures it is given into a video. */
const film = (path: string) =>
  spawn(
    'ffmpeg',
    [...`-y -loglevel error ${PICTURES} ${VIDEO} -g ${RATE * 10} -movflags +faststart`.split(' '), path],
    {
      stdio: ['pipe', 'inherit', 'inherit'],
    },
  )

async function record(id: string): Promise<void> {
  const page = await openPage(SIZE)
  await page.clock.resume()
  await page.evaluate(async () => {
    app.settings.learnTip = true
    await app.learn.load()
  })
  const screen = await page.context().newCDPSession(page)
  let picture: Buffer | null = null
  screen.on('Page.screencastFrame', ({ data, sessionId }) => {
    picture = Buffer.from(data, 'base64')
    screen.send('Page.screencastFrameAck', { sessionId }).catch(() => {})
  })
  const encoder = film(join(FOLDER, `${id}.mp4`))
  await screen.send('Page.startScreencast', { format: 'jpeg', quality: 92 })
  const start = performance.now()
  let count = 0
  // A late clock makes up for what it missed, so that the video keeps its pace.
  const clock = setInterval(() => {
    const due = ((performance.now() - start) / 1000) * RATE
    for (; picture && count < due; count++) encoder.stdin.write(picture)
  }, 1000 / RATE)
  const isWhole = await page.evaluate(async id => {
    const centre = await app.learn.load()
    await centre.play(id)
    return centre.finished?.id === id
  }, id)
  clearInterval(clock)
  await screen.send('Page.stopScreencast')
  encoder.stdin.end()
  const [code] = await once(encoder, 'close')
  if (code !== 0 || !isWhole) throw new Error(`The video of ${id} could not be made.`)
  await page.context().close()
}

mkdirSync(FOLDER, { recursive: true })
const wanted = process.argv.slice(2)
const list = await openPage()
const all = await list.evaluate(async () => (await app.learn.load()).lessons.map(({ id }) => id))
await list.close()
const ids = all.filter(id => wanted.length === 0 || wanted.includes(id))
await Promise.all(
  Array.from({ length: CAMERAS }, async () => {
    for (let id = ids.shift(); id; id = ids.shift()) await record(id)
  }),
)
process.exit()
