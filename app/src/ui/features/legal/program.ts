// What the program says of itself and where its makers can be reached. The publisher sets these.

export const PROGRAM = {
  name: 'Quintabel',
  maker: 'Made by the Quintabel team.',
  support: 'support@quintabel.example',
  terms: 'https://quintabel.example/terms',
  privacy: 'https://quintabel.example/privacy',
} as const

/** An address that opens a new message in the user's mail program. */
export const mailTo = (to: string, subject: string, text = ''): string =>
  `mailto:${to}?subject=${encodeURIComponent(subject)}${text ? `&body=${encodeURIComponent(text)}` : ''}`
