// The steps of flowcharts.
import { basic, inEllipse, onGrid } from './basic.ts'
import { CORNER, edge, type Frame, type Outline, path, polygon, whole } from './outline.ts'
import { rect } from './rectangles.ts'

export const flowchart = {
  flowChartProcess: rect,
  flowChartAlternateProcess({ w, h, s }: Frame): Outline {
    const r = s / 6
    const drawn = path()
      .move(0, r)
      .arc(r, r, 180, 90)
      .line(w - r, 0)
      .arc(r, r, 270, 90)
      .line(w, h - r)
      .arc(r, r, 0, 90)
      .line(r, h)
      .arc(r, r, 90, 90)
      .close()
    const inset = r * CORNER
    return { paths: [whole(drawn)], text: [inset, inset, w - inset, h - inset] }
  },
  flowChartDecision: basic.diamond,
  flowChartInputOutput: (frame: Frame): Outline => ({
    paths: onGrid([0, 5, 1, 0, 5, 0, 4, 5], 5, frame),
    text: [frame.w / 5, 0, (frame.w * 4) / 5, frame.h],
  }),
  flowChartPredefinedProcess({ w, h }: Frame): Outline {
    const lines = path()
      .move(w / 8, 0)
      .line(w / 8, h)
      .move((w * 7) / 8, 0)
      .line((w * 7) / 8, h)
    return { paths: [whole(polygon(0, 0, w, 0, w, h, 0, h)), edge(lines)], text: [w / 8, 0, (w * 7) / 8, h] }
  },
  flowChartDocument({ w, h }: Frame): Outline {
    const drawn = path()
      .move(0, 0)
      .line(w, 0, w, h * 0.802)
      .curve(w / 2, h * 0.802, w / 2, h * 1.1075, 0, h * 0.9339)
      .close()
    return { paths: [whole(drawn)], text: [0, 0, w, h * 0.802] }
  },
  flowChartTerminator({ w, h }: Frame): Outline {
    const r = w * 0.1609
    const drawn = path()
      .move(r, 0)
      .line(w - r, 0)
      .arc(r, h / 2, 270, 180)
      .line(r, h)
      .arc(r, h / 2, 90, 180)
      .close()
    return { paths: [whole(drawn)], text: [w * 0.047, h * 0.146, w * 0.953, h * 0.854] }
  },
  flowChartPreparation: (frame: Frame): Outline => ({
    paths: onGrid([0, 5, 2, 0, 8, 0, 10, 5, 8, 10, 2, 10], 10, frame),
    text: [frame.w / 5, 0, (frame.w * 4) / 5, frame.h],
  }),
  flowChartManualInput: (frame: Frame): Outline => ({
    paths: onGrid([0, 1, 5, 0, 5, 5, 0, 5], 5, frame),
    text: [0, frame.h / 5, frame.w, frame.h],
  }),
  flowChartDelay(frame: Frame): Outline {
    const { w, h } = frame
    const drawn = path()
      .move(0, 0)
      .line(w / 2, 0)
      .arc(w / 2, h / 2, 270, 180)
      .line(0, h)
      .close()
    const [, top, right, bottom] = inEllipse(frame)
    return { paths: [whole(drawn)], text: [0, top, right, bottom] }
  },
  flowChartConnector: basic.ellipse,
  flowChartOffpageConnector: (frame: Frame): Outline => ({
    paths: onGrid([0, 0, 10, 0, 10, 8, 5, 10, 0, 8], 10, frame),
    text: [0, 0, frame.w, (frame.h * 4) / 5],
  }),
}
