// Lessons on how a sheet looks, what is drawn on it, and how it leaves the program.

import type { DrawingObject } from '../../../../engine/drawing/records.ts'
import { centreOf } from '../../../../engine/drawing/shape/boxes.ts'
import { objectsOf } from '../../../../engine/drawing/shape/order.ts'
import type { App } from '../../../app.ts'
import { byId } from '../../../widgets/index.ts'
import { type Lesson, selected, valueAt } from '../lesson.ts'
import type { Pointer } from '../pointer.ts'
import { BOOKS, tableAndChart } from '../practice.ts'
import {
  buttonIn,
  cells,
  choice,
  command,
  dialogButton,
  dialogField,
  dialogNamed,
  element,
  inView,
  lastOf,
  onPage,
  type Target,
} from '../targets.ts'

const objectLike =
  (test: (o: DrawingObject) => boolean) =>
  ({ sheet }: App): boolean =>
    objectsOf(sheet).some(test)
const ofKind =
  <K extends DrawingObject['kind']>(kind: K, test: (o: Extract<DrawingObject, { kind: K }>) => boolean = () => true) =>
  ({ sheet }: App): boolean =>
    objectsOf(sheet).some(o => o.kind === kind && test(o as Extract<DrawingObject, { kind: K }>))

/** Drags from inside the upper left corner of one cell to inside the lower right corner of another. */
async function dragOver(pointer: Pointer, from: string, to: string): Promise<void> {
  const first = pointer.cell(from)
  const last = pointer.cell(to)
  const start = { x: first.x + 6, y: first.y + 4 }
  const end = { x: last.x + last.w - 6, y: last.y + last.h - 4 }
  await pointer.drag([start, { x: (start.x + end.x) / 2, y: (start.y + end.y) / 2 }, end])
}

/** A point of a circle as a hand draws it, from the top and clockwise. */
const roundPoint = ({ x, y }: { x: number; y: number }, rx: number, ry: number, i: number) => {
  const angle = (i / 44) * 2 * Math.PI * 0.98 - Math.PI / 2
  return { x: x + rx * Math.cos(angle) * (1 + 0.03 * Math.sin(i / 5)), y: y + ry * Math.sin(angle) }
}

/** A color of the first theme, by the name that palettes give it. */
const ORANGE = 'Orange, Accent 2'
const BUBBLE = 'Speech Bubble: Rounded Rectangle'
const isSmartArt = (o: DrawingObject): boolean => o.kind === 'pic' && o.rich?.type === 'smartart'
const SMARTART = 'Choose a SmartArt Graphic'
const FORMAT_CONTROL = 'Format Control'
/** A check box that has a cell link in Format Control; those under ActiveX have it among their properties. */
const isFormBox = ({ control }: Extract<DrawingObject, { kind: 'control' }>): boolean =>
  control.type === 'checkbox' && !control.activeX
const linkOf = (o: Extract<DrawingObject, { kind: 'control' }>): string => o.control.linked?.replaceAll('$', '') ?? ''

/** The header of the first page, above row 1. */
const pageHeader: Target = app => {
  const bands = app.viewMode === 'pagelayout' ? app.grid.plBands() : null
  const box = bands && app.grid.plZoneBox({ kind: 'header', part: 1, r1: 0, c1: 0 })
  const seen = box && inView(app, box)
  return seen && onPage(app, seen)
}

/** A lesson of one step with a gallery of themes. */
async function pickTheme(pointer: Pointer, id: string, name: string): Promise<void> {
  await pointer.command('pageLayout', id)
  await pointer.pick(name)
}

export const LOOKS_LESSONS: readonly Lesson[] = [
  {
    id: 'waterfall',
    title: 'See money in and out with a waterfall',
    mins: 1,
    intro: 'A waterfall chart shows how you get from a first amount to a last one, step by step.',
    data: BOOKS.waterfall,
    steps: [
      {
        say: 'Select **A1** to **B7**: the steps and their amounts.',
        target: cells('A1:B7'),
        done: selected('A1:B7'),
        show: pointer => pointer.select('A1', 'B7'),
      },
      {
        say: 'On the **Insert** tab, click the button with the **waterfall** and pick **Waterfall**.',
        target: lastOf(command('insert', 'chartWaterfall'), choice('Waterfall')),
        needs: 1,
        done: app => app.sheet.charts.some(({ type }) => type === 'waterfall'),
        show: async pointer => {
          await pointer.command('insert', 'chartWaterfall')
          await pointer.pick('Waterfall')
        },
      },
      {
        say: 'One color is for money that came in, another one for money that went out. The same button has **Funnel** and **Radar** charts.',
        show: pointer => pointer.pause(1500),
      },
    ],
  },
  {
    id: 'shapes',
    title: 'Point things out with shapes',
    mins: 2,
    intro: 'Shapes and icons lie on top of the cells. Use them to say what a number means.',
    data: BOOKS.shapes,
    steps: [
      {
        say: 'Click **Shapes** on the **Insert** tab and pick the rounded speech bubble under **Callouts**.',
        target: lastOf(command('insert', 'shapes'), choice(BUBBLE)),
        done: app => app.objMode?.type === 'draw' || app.sheet.objects.length > 0,
        show: async pointer => {
          await pointer.command('insert', 'shapes')
          await pointer.pick(BUBBLE)
        },
      },
      {
        say: 'Press the mouse button on **D2**, drag to **F4** and let go.',
        target: cells('D2:F4'),
        needs: 1,
        done: app => app.sheet.objects.length > 0,
        show: pointer => dragOver(pointer, 'D2', 'F4'),
      },
      {
        say: 'While the bubble is selected, type **Price good for 30 days**. Then click any cell.',
        target: cells('D2:F4'),
        needs: 2,
        done: app => app._textEdit === null && objectLike(o => 'text' in o && Boolean(o.text))(app),
        show: async pointer => {
          const { app } = pointer
          if (app.selObjs.length === 0) await pointer.clickAt(centreOf(pointer.drawn(objectsOf(app.sheet)[0])))
          await pointer.type('Price good for 30 days')
          await pointer.clickCell('B8')
        },
      },
      {
        say: 'Click **Icons** on the **Insert** tab, pick the lightning **bolt** and click **Insert**.',
        target: lastOf(command('insert', 'icons'), dialogButton('Insert Icons', 'bolt')),
        done: ofKind('icon'),
        show: async pointer => {
          await pointer.clickCell('A7')
          await pointer.command('insert', 'icons')
          await pointer.button('bolt')
          await pointer.button('Insert')
        },
      },
      {
        say: 'Drag a shape to move it, its corners to size it, and its round handle to turn it. The **Shape Format** tab changes its colors.',
        show: async pointer => {
          await pointer.clickAt(
            centreOf(pointer.drawn(objectsOf(pointer.app.sheet).find(({ kind }) => kind === 'icon'))),
          )
          await pointer.command('shapeFormat', 'shapeFill')
          await pointer.pick(ORANGE)
        },
      },
    ],
  },
  {
    id: 'draw',
    title: 'Draw and highlight on a sheet',
    mins: 2,
    intro: 'Pens and highlighters write on a sheet as on paper. The cells below stay as they are.',
    data: BOOKS.draw,
    steps: [
      {
        say: 'Click the yellow **Highlighter** on the **Draw** tab.',
        target: command('draw', 'pen_hl1'),
        done: app => app.drawTool?.tool === 'highlighter',
        show: pointer => pointer.command('draw', 'pen_hl1'),
      },
      {
        say: 'Drag across the Total row, from **A6** to **C6**, to highlight it.',
        target: cells('A6:C6'),
        needs: 1,
        done: ofKind('ink', ({ strokes }) => strokes.some(({ tool }) => tool === 'highlighter')),
        show: async pointer => {
          const first = pointer.cell('A6')
          const last = pointer.cell('C6')
          const from = { x: first.x + 4, y: first.y + first.h / 2 }
          const length = last.x + last.w - 4 - from.x
          const point = (_: unknown, i: number) => ({
            x: from.x + (length * i) / 30,
            y: from.y + 0.8 * Math.sin(i / 3),
          })
          await pointer.drag(Array.from({ length: 31 }, point), 1100)
        },
      },
      {
        say: 'Click **Ink to Shape**, then **Pen 2**. Circles and boxes that you draw become neat shapes.',
        target: app => command('draw', app.inkToShape ? 'pen_pen2' : 'inkToShape')(app),
        done: app => app.inkToShape && app.drawTool?.tool === 'pen',
        show: async pointer => {
          if (!pointer.app.inkToShape) await pointer.command('draw', 'inkToShape')
          if (pointer.app.drawTool?.tool !== 'pen') await pointer.command('draw', 'pen_pen2')
        },
      },
      {
        say: 'Draw a circle around the highest price, **2,400** in C2.',
        target: cells('C2'),
        needs: 3,
        done: ofKind('shape', ({ shape }) => shape === 'ellipse'),
        show: async pointer => {
          const box = pointer.cell('C2')
          const point = (_: unknown, i: number) => roundPoint(centreOf(box), box.w / 2 + 14, box.h / 2 + 9, i)
          await pointer.drag(Array.from({ length: 45 }, point), 1300)
        },
      },
      {
        say: 'The **Eraser** takes ink away again. Press **Esc** to put the pen down.',
        target: command('draw', 'drawEraser'),
        show: async pointer => {
          await pointer.pointAt(command('draw', 'drawEraser'))
          await pointer.key('Escape')
        },
      },
    ],
  },
  {
    id: 'freeze',
    title: 'Keep the top row in view',
    mins: 1,
    intro: 'In a long list the headings scroll away. Freeze them, and they stay.',
    data: BOOKS.freeze,
    steps: [
      {
        say: 'Make sure that you see the headings in row 1. Then click **Freeze Panes** on the **View** tab and pick **Freeze Top Row**.',
        target: lastOf(command('view', 'freezeMenu'), choice('Freeze Top Row')),
        // In a sheet that was scrolled, it freezes all rows down to the first one shown.
        done: ({ sheet }) => sheet.freeze.rows === 1,
        show: async pointer => {
          await pointer.command('view', 'freezeMenu')
          await pointer.pick('Freeze Top Row')
        },
      },
      { say: 'Scroll down. The headings stay at the top.', show: pointer => pointer.scroll(30) },
    ],
  },
  {
    id: 'themes',
    title: 'Change the look with a theme',
    mins: 1,
    intro: 'A theme is a set of colors and fonts that the whole workbook follows.',
    data: BOOKS.themes,
    setup: tableAndChart,
    steps: [
      {
        say: 'Click **Themes** on the **Page Layout** tab and pick **Harbor**.',
        target: lastOf(command('pageLayout', 'themes'), choice('Harbor')),
        done: app => app.theme().name === 'Harbor',
        show: pointer => pickTheme(pointer, 'themes', 'Harbor'),
      },
      {
        say: 'The table, the chart and the font changed together. Now click **Colors** beside it and pick **Ember**.',
        target: lastOf(command('pageLayout', 'themeColors'), choice('Ember')),
        done: app => app.theme().colorName === 'Ember',
        show: pointer => pickTheme(pointer, 'themeColors', 'Ember'),
      },
      {
        say: 'Click **Fonts** and pick **Times New Roman**. Only the letters change.',
        target: lastOf(command('pageLayout', 'themeFonts'), choice('Times New Roman')),
        done: app => app.theme().fontName === 'Times New Roman',
        show: pointer => pickTheme(pointer, 'themeFonts', 'Times New Roman'),
      },
      {
        say: 'In color menus, the colors under **Theme Colors** follow the theme. The standard colors stay as they are.',
        show: pointer => pointer.pause(1200),
      },
    ],
  },
  {
    id: 'iconSets',
    title: 'Show how numbers compare with icons',
    mins: 1,
    intro: 'Icons beside the numbers show which ones are high and which are low.',
    data: BOOKS.iconSets,
    steps: [
      {
        say: 'Select the amounts, **C2** to **C7**.',
        target: cells('C2:C7'),
        done: selected('C2:C7'),
        show: pointer => pointer.select('C2', 'C7'),
      },
      {
        say: 'Click **Conditional Formatting** on the **Home** tab, point to **Icon Sets** and pick **3 Arrows (Colored)**.',
        target: lastOf(command('home', 'cfMenu'), choice('Icon Sets'), choice('3 Arrows (Colored)')),
        needs: 1,
        done: app => app.sheet.condFormats.some(({ type }) => type === 'iconSet'),
        show: async pointer => {
          await pointer.command('home', 'cfMenu')
          await pointer.pick('Icon Sets')
          await pointer.pick('3 Arrows (Colored)')
        },
      },
      {
        say: 'Green arrows mark the high amounts, red ones the low ones. **Manage Rules** in the same menu has other icons and limits.',
        show: async pointer => {
          await pointer.clickCell('C3')
          await pointer.type('2900', { enter: true })
        },
      },
    ],
  },
  {
    id: 'pageLayout',
    title: 'See the printed page and add a header',
    mins: 2,
    intro: 'Page Layout shows a sheet the way it prints, page by page.',
    data: BOOKS.pageLayout,
    steps: [
      {
        say: 'Click **Page Layout** on the **View** tab.',
        target: command('view', 'viewPageLayout'),
        done: app => app.viewMode === 'pagelayout',
        show: pointer => pointer.command('view', 'viewPageLayout'),
      },
      {
        say: 'Click **Add header** at the top of the page, type **November jobs** and press **Enter**.',
        target: pageHeader,
        needs: 1,
        done: app => app.pageSetup().header.replaceAll('|', '').trim() !== '',
        show: async pointer => {
          await pointer.clickOn(pageHeader)
          await pointer.until(() => pointer.app._hfEdit, 'the header')
          await pointer.type('November jobs', { enter: true })
        },
      },
      {
        say: 'The header prints on every page. While you type in it, buttons below it add the page number or the date. **Normal** on the **View** tab goes back to the plain sheet.',
        target: command('view', 'viewNormal'),
        show: async pointer => {
          await pointer.scroll(25)
          await pointer.command('view', 'viewNormal')
        },
      },
    ],
  },
  {
    id: 'controls',
    title: 'Add a check box that fills in a cell',
    mins: 2,
    intro: 'A check box on the sheet writes TRUE or FALSE into a cell, and formulas can use that.',
    data: BOOKS.controls,
    setup: app => {
      app.options.showDeveloper = true
      app.ribbon.renderTabs()
    },
    steps: [
      {
        say: 'Click **Insert** on the **Developer** tab and pick **Check Box** under **Form Controls**. (File, Options, Customize Ribbon hides or shows that tab.)',
        target: lastOf(command('developer', 'insertControls'), choice('Check Box')),
        done: app => (app.objMode?.make !== undefined && !app.designMode) || ofKind('control', isFormBox)(app),
        show: async pointer => {
          await pointer.command('developer', 'insertControls')
          await pointer.pick('Check Box')
        },
      },
      {
        say: 'Press the mouse button on **E2**, drag to **F2** and let go.',
        target: cells('E2:F2'),
        needs: 1,
        done: ofKind('control', isFormBox),
        show: pointer => dragOver(pointer, 'E2', 'F2'),
      },
      {
        say: 'Right-click the check box and pick **Format Control**. Type **$B$2** as its **Cell link** and click **OK**.',
        target: lastOf(cells('E2:F2'), choice('Format Control'), dialogField(FORMAT_CONTROL, 'Cell link')),
        needs: 2,
        done: app =>
          dialogNamed(FORMAT_CONTROL) === null && ofKind('control', o => isFormBox(o) && /B2$/i.test(linkOf(o)))(app),
        show: async pointer => {
          await pointer.clickOn(cells('E2'), { button: 2 })
          await pointer.pick('Format Control')
          await pointer.fill('Cell link', '$B$2')
          await pointer.button('OK')
        },
      },
      {
        say: 'Click any cell, then click the check box. **B2** turns TRUE, and nothing is owed any more.',
        target: cells('E2:F2'),
        needs: 2,
        // While it is on, a click selects the box. Drawing a control of the other kind turns it on.
        start: app => {
          app.designMode = false
          app.ribbon.update()
        },
        done: app => valueAt(app, 'B2') === true,
        show: async pointer => {
          await pointer.clickCell('A6')
          const { x, y, h } = pointer.cell('E2')
          await pointer.clickAt({ x: x + 16, y: y + h / 2 })
        },
      },
    ],
  },
  {
    id: 'smartArt',
    title: 'Turn a list of steps into a diagram',
    mins: 1,
    intro: 'SmartArt draws a diagram from a few lines of text.',
    data: BOOKS.smartArt,
    steps: [
      {
        say: 'Click **SmartArt** on the **Insert** tab.',
        target: command('insert', 'smartArt'),
        done: app => dialogNamed(SMARTART) !== null || objectLike(isSmartArt)(app),
        show: async pointer => {
          await pointer.command('insert', 'smartArt')
          await pointer.until(() => dialogNamed(SMARTART))
        },
      },
      {
        say: 'Type one step on each line: **Quote**, **Schedule**, **Wire**, **Inspect**. Then click **OK**.',
        target: dialogField(SMARTART, 'Text'),
        needs: 1,
        done: objectLike(isSmartArt),
        show: async pointer => {
          await pointer.fill('Text', 'Quote\nSchedule\nWire\nInspect')
          await pointer.button('OK')
          await pointer.until(() => objectLike(isSmartArt)(pointer.app), 'the diagram')
        },
      },
      {
        say: 'Drag the diagram to move it. Double-click it to change its words, its layout or its colors.',
        show: pointer => pointer.pause(1400),
      },
    ],
  },
  {
    id: 'excel',
    title: 'Open and save Excel files',
    mins: 1,
    intro: 'Quintabel reads and writes Excel workbooks, so you can work with people who use other programs.',
    data: BOOKS.supplies,
    steps: [
      {
        say: 'Click **File** at the top left.',
        target: element('.fileButton'),
        done: app => app.backstage.isOpen,
        show: pointer => pointer.clickOn(element('.fileButton')),
      },
      {
        say: '**Open** opens an Excel workbook like any other file. To save one, click **Save As**, then **Save as .xlsx** under Excel Workbook.',
        target: element('#backstage nav'),
      },
      {
        say: 'Charts, pictures and shapes come along in both directions.',
        show: async pointer => {
          if (!pointer.app.backstage.isOpen) return
          await pointer.click(await pointer.until(() => buttonIn(byId('backstage'), 'Back')))
        },
      },
    ],
  },
]
