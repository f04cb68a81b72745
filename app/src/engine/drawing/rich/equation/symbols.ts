// The words and signs that equations know, by the names that follow a backslash.

const table = (text: string): ReadonlyMap<string, string> =>
  new Map(text.split(/\s+/).map(entry => entry.split(':') as [string, string]))

/** Greek letters. Small ones are written in italics. */
export const GREEK = table(
  'alpha:α beta:β gamma:γ delta:δ epsilon:ε varepsilon:ɛ zeta:ζ eta:η theta:θ vartheta:ϑ iota:ι kappa:κ lambda:λ ' +
    'mu:μ nu:ν xi:ξ pi:π rho:ρ sigma:σ tau:τ upsilon:υ phi:φ varphi:ϕ chi:χ psi:ψ omega:ω ' +
    'Gamma:Γ Delta:Δ Theta:Θ Lambda:Λ Xi:Ξ Pi:Π Sigma:Σ Phi:Φ Psi:Ψ Omega:Ω',
)

/** All other signs, always upright. */
export const SYM: ReadonlyMap<string, string> = new Map([
  ...table(
    'pm:± mp:∓ times:× div:÷ cdot:· ast:∗ wedge:∧ vee:∨ cup:∪ cap:∩ ' +
      'le:≤ leq:≤ ge:≥ geq:≥ ne:≠ neq:≠ approx:≈ equiv:≡ sim:∼ propto:∝ in:∈ notin:∉ subset:⊂ supset:⊃ subseteq:⊆ ' +
      'to:→ rightarrow:→ leftarrow:← Rightarrow:⇒ Leftrightarrow:⇔ leftrightarrow:↔ ' +
      'infty:∞ partial:∂ nabla:∇ forall:∀ exists:∃ emptyset:∅ degree:° circ:∘ ldots:… cdots:⋯ angle:∠ perp:⊥ ' +
      'parallel:∥ therefore:∴ because:∵ neg:¬ prime:′ hbar:ℏ ell:ℓ Re:ℜ Im:ℑ aleph:ℵ',
  ),
  ['quad', '\u2003'],
  ['qquad', '\u2003\u2003'],
  [',', '\u2009'],
  [';', '\u2005'],
  ['!', ''],
  [' ', ' '],
  ...['{', '}', '%', '$', '#', '&', '_'].map(sign => [sign, sign] as const),
])

/** The signs among them that have space on both sides. */
export const SPACED = new Set('±∓×÷·≤≥≠≈≡∼∝→←⇒⇔↔∈∉⊂⊃⊆∪∩∧∨')

/** Characters that have it when they are typed themselves. */
export const OPS = new Set('+-−=<>±×÷·≤≥≠≈→←∈∪∩,;:')

export const BIGOP = table('sum:∑ prod:∏ coprod:∐ int:∫ iint:∬ iiint:∭ oint:∮ bigcup:⋃ bigcap:⋂')

export const FUNCS = new Set(
  (
    'sin cos tan cot sec csc arcsin arccos arctan sinh cosh tanh log ln exp lim max min sup inf det gcd mod deg dim ' +
    'arg'
  ).split(' '),
)
/** Functions whose scripts stand below and above them. */
export const LIMITS = new Set(['lim', 'max', 'min'])

export const ACCENT = table('hat:^ bar:¯ overline:¯ vec:→ dot:˙ ddot:¨ tilde:~')
/** Accents that are as wide as what is below them. */
export const WIDE = new Set(['overline', 'vec'])

/** Ready-made equations, by their names. */
export const EQUATION_GALLERY: readonly (readonly [name: string, source: string])[] = [
  ['Area of Circle', 'A = \\pi r^2'],
  ['Binomial Theorem', '(x+a)^n = \\sum_{k=0}^{n} \\binom{n}{k} x^k a^{n-k}'],
  ['Expansion of a Sum', '(1+x)^n = 1 + \\frac{nx}{1!} + \\frac{n(n-1)x^2}{2!} + \\ldots'],
  [
    'Fourier Series',
    'f(x) = a_0 + \\sum_{n=1}^{\\infty} \\left(a_n \\cos\\frac{n\\pi x}{L} + b_n \\sin\\frac{n\\pi x}{L}\\right)',
  ],
  ['Pythagorean Theorem', 'a^2 + b^2 = c^2'],
  ['Quadratic Formula', 'x = \\frac{-b \\pm \\sqrt{b^2 - 4ac}}{2a}'],
  [
    'Taylor Expansion',
    'e^x = 1 + \\frac{x}{1!} + \\frac{x^2}{2!} + \\frac{x^3}{3!} + \\ldots, \\quad -\\infty < x < \\infty',
  ],
  [
    'Trig Identity 1',
    '\\sin\\alpha \\pm \\sin\\beta = 2 \\sin\\frac{1}{2}(\\alpha \\pm \\beta) \\cos\\frac{1}{2}(\\alpha \\mp \\beta)',
  ],
  ['Compound Interest', 'A = P \\left(1 + \\frac{r}{n}\\right)^{nt}'],
  ["Ohm's Law and Power", 'V = IR, \\quad P = VI = I^2 R = \\frac{V^2}{R}'],
]
