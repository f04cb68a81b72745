// The code editor with all that features add to it. It loads when the editor is first opened.
import { installUserForms } from '../../forms/designer.ts'
import { Vbe } from './window.ts'

installUserForms(Vbe)

export { Vbe }
