// Charts as picture files, and the words that stand for a chart where it can't be seen.
import type { App } from '../../app.ts'
import { el, toast } from '../../widgets/index.ts'
import { askForText } from '../../window/open-texts.ts'

const FILE_NAME = 'Chart.png'
/** Pictures have this many pixels for each on the sheet at 100% zoom, to be sharp in print. */
const SHARPNESS = 3

function download(address: string): void {
  const link = el('a', { href: address, download: FILE_NAME })
  document.body.append(link)
  link.click()
  link.remove()
}

export const saving = {
  /** Saves a picture of the selected chart where the user wants it. */
  async saveChartPicture(this: App): Promise<void> {
    const chart = this.findChart(this.selChart)
    if (!chart) return
    const address = this.renderChartImage(chart, SHARPNESS)
    if (!globalThis.quintabel) {
      download(address)
      return
    }
    const filters = [{ name: 'PNG picture', extensions: ['png'] }]
    const path = await this.api.saveDialog({ title: 'Save as Picture', defaultPath: FILE_NAME, filters })
    if (!path) return
    const written = await this.api.writeFile({ path, base64: address.slice(address.indexOf(',') + 1) })
    if ('error' in written) await this.dialogs.alert(written.error)
    else toast('Chart saved as a picture.')
  },
  /** Asks for a text that tells people what the selected chart shows when they can't see it. */
  async editChartAltText(this: App): Promise<void> {
    const chart = this.findChart(this.selChart)
    if (!chart) return
    const question = "Describe this chart in a sentence or two for people who can't see it:"
    await askForText(this, 'Alt Text', question, chart.alt ?? '', text =>
      this.chartAct('Alt Text', found => {
        if (text.trim()) found.alt = text.trim()
        else delete found.alt
      }),
    )
  },
}
