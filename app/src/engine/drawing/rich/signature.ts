// Paints a line to sign on, with the typed name of who signed.
import type { Target } from './target.ts'

export interface Signature {
  signer?: string | undefined
  title?: string | undefined
  email?: string | undefined
  /** Shown to the person who signs. */
  instructions?: string | undefined
  /** Unless this is false, signing notes the date. */
  showDate?: boolean | undefined
  signed?: boolean | undefined
  /** The name, when it was signed by typing. */
  typed?: string | undefined
  /** Data address of a picture, when it was signed by drawing. */
  image?: string | undefined
  date?: string | undefined
}

/** Height of the line, as a share of the picture's. */
export const SIGNATURE_LINE = 0.62
const FONTS = 'Calibri, Carlito, sans-serif'
const SCRIPT =
  '"Segoe Script", "Lucida Handwriting", "Brush Script MT", "Snell Roundhand", "URW Chancery L", Z003, cursive'

/** Paints a signature line into an area that begins at 0; a drawn signature comes on top of it. */
export function drawSignature(target: Target, data: Signature, w: number, h: number): void {
  const y = SIGNATURE_LINE * h
  target.fillStyle = '#ffffff'
  target.fillRect(0, 0, w, h)
  target.textAlign = 'left'
  target.textBaseline = 'alphabetic'
  const { typed } = data
  if (data.signed && !data.image && typed) {
    const font = (size: number): string => `italic ${size}px ${SCRIPT}`
    target.fillStyle = '#1a1a1a'
    const size = Math.round(0.28 * h)
    target.font = font(size)
    const { width } = target.measureText(typed)
    const room = 0.83 * w
    if (width > room) target.font = font(Math.max(1, Math.floor((size * room) / width)))
    target.fillText(typed, 0.14 * w, y - 8)
  }
  target.fillStyle = '#333'
  target.font = `${Math.round(0.3 * h)}px ${FONTS}`
  target.fillText('X', 0.03 * w, y - 6)
  target.fillStyle = '#555'
  target.fillRect(0.03 * w, y, 0.94 * w, 1.5)

  target.font = `12px ${FONTS}`
  let line = y + 6 + 9
  const write = (text: string | undefined, color: string): void => {
    if (!text) return
    target.fillStyle = color
    target.fillText(text, 0.03 * w, line)
    line += 13
  }
  write(data.signer, '#333')
  write(data.title, '#333')
  if (data.signed) write(data.date ? `Signed ${data.date}` : 'Signed', '#2b6cb0')
}
