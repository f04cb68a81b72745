// 3D models: read from files, shown as pictures and turned in a dialog.
import { messageOf } from '../../../engine/core/texts.ts'
import type { Drawn } from '../../../engine/drawing/records.ts'
import { type Model, type ModelView, modelPixels, parseModel } from '../../../engine/drawing/rich/index.ts'
import { DEFAULT_VIEW, type ModelFile, payloadOf } from '../../../engine/drawing/rich/payload.ts'
import type { App } from '../../app.ts'
import { button, colorField, ownKeys, stack } from '../../widgets/dialogs.ts'
import { el } from '../../widgets/index.ts'

const VIEW = { w: 360, h: 280 } as const

/** Steps that the arrow keys turn a model by, in tenths of a radian: to the side, and up or down. */
const STEPS: ReadonlyMap<string, readonly [yaw: number, pitch: number]> = new Map([
  ['ArrowLeft', [-1, 0]],
  ['ArrowRight', [1, 0]],
  ['ArrowUp', [0, -1]],
  ['ArrowDown', [0, 1]],
])

const VIEWS: readonly (readonly [name: string, yaw: number, pitch: number])[] = [
  ['Front', 0, 0],
  ['Back', Math.PI, 0],
  ['Left', Math.PI / 2, 0],
  ['Right', -Math.PI / 2, 0],
  ['Top', 0, 1.5],
  ['Above Front Left', DEFAULT_VIEW.yaw, DEFAULT_VIEW.pitch],
  ['Above Front Right', -DEFAULT_VIEW.yaw, DEFAULT_VIEW.pitch],
]

/** The models that were read last, with their files: undo and copies bring back the same file in another record. */
const read: { file: string; model: Model }[] = []
const MOST = 4

/** The model of a file; it is read once. Fails with a sentence for the user. */
function modelOf({ file, name }: Pick<ModelFile, 'file' | 'name'>): Model {
  const known = read.find(entry => entry.file === file)
  if (known) return known.model
  const model = parseModel(Uint8Array.fromBase64(file), name)
  read.unshift({ file, model })
  read.length = Math.min(read.length, MOST)
  return model
}

/** Paints a model into an area from 0. `finer`: pixels that are drawn for each that is seen, along both sides. */
function renderModel(
  target: CanvasRenderingContext2D,
  model: Model,
  w: number,
  h: number,
  view: ModelView,
  finer = 2,
): void {
  const density = target.getTransform().a * finer
  const [width, height] = [Math.max(1, Math.round(w * density)), Math.max(1, Math.round(h * density))]
  const picture = document.createElement('canvas')
  picture.width = width
  picture.height = height
  picture.getContext('2d')!.putImageData(new ImageData(modelPixels(model, width, height, view), width, height), 0, 0)
  target.imageSmoothingQuality = 'high'
  target.drawImage(picture, 0, 0, w, h)
}

export const paintModel = (target: CanvasRenderingContext2D, data: ModelFile, w: number, h: number): void =>
  renderModel(target, modelOf(data), w, h, data)

const unreadable = (failure: unknown): string => `Quintabel can't read that 3D model.\n\n${messageOf(failure)}`

export const models = {
  /** Has the user choose a model file, and inserts it. */
  async insert3DModel(this: App): Promise<void> {
    if (this.drawingsLocked()) return
    const { api, dialogs } = this
    if (!api.pickAnyFile) {
      await dialogs.alert('3D models work in the Quintabel app.')
      return
    }
    const filters = [
      { name: '3D Models', extensions: ['glb', 'stl', 'obj'] },
      { name: 'All Files', extensions: ['*'] },
    ]
    const picked = await api.pickAnyFile({ title: 'Insert 3D Model', filters })
    if (!picked) return
    if ('error' in picked) {
      await dialogs.alert(picked.error)
      return
    }
    const { name, base64: file } = picked
    try {
      if (modelOf({ name, file }).tris === 0) {
        await dialogs.alert('That file has no 3D shapes in it.')
        return
      }
    } catch (failure) {
      await dialogs.alert(unreadable(failure))
      return
    }
    await this.addRich('model3d', { name, file, ...DEFAULT_VIEW }, 320, 260, 'Insert 3D Model')
  },

  /** Lets the user turn a model with the mouse. A damaged one keeps its picture. */
  async model3dDialog(this: App, o: Drawn): Promise<void> {
    const payload = payloadOf(o)
    if (payload?.type !== 'model3d') return
    const { data } = payload
    let model: Model
    try {
      model = modelOf(data)
    } catch (failure) {
      await this.dialogs.alert(unreadable(failure))
      return
    }
    const view = { yaw: data.yaw, pitch: data.pitch }

    const density = Math.max(1, devicePixelRatio)
    const element = el('canvas', {
      class: 'richPreview modelView',
      width: VIEW.w * density,
      height: VIEW.h * density,
      tabindex: 0,
      role: 'img',
      'aria-label': `${data.name}. The arrow keys turn it.`,
    })
    element.style.width = `${VIEW.w}px`
    const context = element.getContext('2d')!
    context.scale(density, density)
    let frame = 0
    // While it turns, speed counts; when it rests, smooth edges.
    const paint = (isTurning: boolean): void => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => {
        context.clearRect(0, 0, VIEW.w, VIEW.h)
        renderModel(context, model, VIEW.w, VIEW.h, { ...view, color: color.value ?? undefined }, isTurning ? 1 : 2)
      })
    }
    const color = colorField(data.color, "Model's own color", () => paint(false))
    const turnTo = (yaw: number, pitch: number, isTurning: boolean): void => {
      view.yaw = yaw
      view.pitch = Math.min(1.5, Math.max(-1.5, pitch))
      paint(isTurning)
    }
    ownKeys(element, ({ key }) => {
      const step = STEPS.get(key)
      if (step) turnTo(view.yaw + 0.1 * step[0], view.pitch + 0.1 * step[1], false)
      return step !== undefined
    })
    element.addEventListener('pointerdown', press => {
      element.setPointerCapture(press.pointerId)
      const { yaw, pitch } = view
      const turn = (event: PointerEvent): void => {
        turnTo(yaw + 0.01 * (event.clientX - press.clientX), pitch + 0.01 * (event.clientY - press.clientY), true)
      }
      element.addEventListener('pointermove', turn)
      element.addEventListener(
        'lostpointercapture',
        () => {
          element.removeEventListener('pointermove', turn)
          paint(false)
        },
        { once: true },
      )
    })
    const presets = VIEWS.map(([name, yaw, pitch]) => button(name, () => turnTo(yaw, pitch, false)))
    paint(false)
    const body = stack(
      el('div', null, `${data.name} · ${model.tris.toLocaleString('en-US')} triangles. Drag to turn it.`),
      element,
      el('div', { class: 'pieces' }, presets, color.element),
    )
    const check = (): Promise<void> => {
      const { color: _, ...own } = data
      const now = { ...own, ...view, ...(color.value && { color: color.value }) }
      return this.refreshRich(o, '3D Model View', 'model3d', now)
    }
    await this.dialogs.form('3D Model Views', body, { width: 400, check })
  },
}
