// Terms of Use and Privacy Policy. The texts belong to the publisher of the program; the date changes with them,
// and every user is told once about a new one.

export const LEGAL_DATE = 'January 1, 2027'

export interface LegalText {
  title: string
  /** The same text on the web, by its name among the program's addresses. */
  web: 'terms' | 'privacy'
  sections: readonly (readonly [heading: string, text: string])[]
}

export const LEGAL_TEXTS: { readonly [kind in 'terms' | 'privacy']: LegalText } = {
  terms: {
    title: 'Terms of Use',
    web: 'terms',
    sections: [
      [
        'What you may do',
        'You may install Quintabel on your computers and use it for your own work and for that of your company.',
      ],
      [
        'What belongs to you',
        'Your workbooks are yours. Quintabel claims no rights to anything that you make with it or open in it.',
      ],
      ['What you may not do', 'You may not sell or rent out the program itself, or pass it on as your own.'],
      [
        'Check what matters',
        'We test calculations with care, but no program is free of mistakes. Check results that important decisions, taxes or safety depend on, and keep copies of files that you cannot do without.',
      ],
      [
        'Liability',
        'The program is provided as it is. As far as the law allows, its makers are not liable for lost data, lost profit or other damage that comes from using it.',
      ],
      [
        'Changes',
        'When these terms change, Quintabel shows them to you again. By going on using it you agree to them.',
      ],
    ],
  },
  privacy: {
    title: 'Privacy Policy',
    web: 'privacy',
    sections: [
      [
        'Your data stays with you',
        'Quintabel runs on your own computer. Workbooks, settings and recovery copies are kept there, and nowhere else. There is no account, no advertising and no counting of what you do.',
      ],
      [
        'When Quintabel uses the network',
        'It looks for a newer version of itself and downloads it when you want it. It reads web addresses that you enter under Get Data, and opens links that you click. It sends nothing from your workbooks with any of this unless you put it into an address yourself.',
      ],
      [
        'Help from a language model',
        'Features that use a language model talk to one that runs on your own computer, and only when you have set one up.',
      ],
      [
        'Email',
        'Feedback and support open a message in your own mail program. You see everything in it before you send it.',
      ],
      ['Questions', 'Write to the address under Help, Contact Support.'],
    ],
  },
}
