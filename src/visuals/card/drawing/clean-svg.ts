import { sumOf } from '@/lib/checks'

/**
 * Drawings come from code that the coach has written, so they aren't trusted. Whatever could load or run something is
 * removed.
 */

const LONGEST = 400_000
const SVG = 'http://www.w3.org/2000/svg'

const SHAPES =
  'svg g defs title desc path line polyline polygon rect circle ellipse text tspan clipPath mask pattern marker symbol use'
const PAINTS =
  'linearGradient radialGradient stop filter feGaussianBlur feOffset feMerge feMergeNode feFlood feComposite feColorMatrix feBlend feDropShadow feTurbulence feDisplacementMap feMorphology'
const ELEMENTS: ReadonlySet<string> = new Set(`${SHAPES} ${PAINTS}`.split(' '))

/** These could tie the drawing to the page's scripts, links, styles or focus. */
const ATTRIBUTES = /^(on.*|class|base|tabindex|autofocus|part|slot|is)$/
/** What in a value may load or run something, besides `url()`. A backslash could hide any of it. */
const LOADS = /\\|javascript:|expression\(|@import|image-set\(|src\(|image\(/i
const OUTSIDE = /url\((?!\s*["']?\s*#)/i

const hasUnsafeValue = (value: string) => LOADS.test(value) || OUTSIDE.test(value)

function isUnsafe({ localName, value }: Attr): boolean {
  const name = localName.toLowerCase()
  return ATTRIBUTES.test(name) || (name === 'href' && !value.startsWith('#')) || hasUnsafeValue(value)
}
const isDrawn = ({ nodeType }: Node) => nodeType === Node.ELEMENT_NODE || nodeType === Node.TEXT_NODE

const isAllowed = (element: Element) => element.namespaceURI === SVG && ELEMENTS.has(element.localName)

function clean(root: Element) {
  for (const element of [root, ...root.querySelectorAll('*')]) {
    if (!isAllowed(element)) {
      element.remove()
      continue
    }
    const attributes = [...element.attributes].filter(isUnsafe)
    for (const attribute of attributes) element.removeAttributeNode(attribute)
    const others = [...element.childNodes].filter((child) => !isDrawn(child))
    for (const child of others) child.remove()
  }
}

/** Removes each `use` of an element that is or contains a `use`: nested ones multiply exponentially. */
function cutRepetitions(root: Element) {
  const uses = [...root.querySelectorAll('use')]
  const repeating = new Set<Element>()
  for (const use of uses) {
    for (let around: Element | null = use; around && !repeating.has(around); around = around.parentElement) {
      repeating.add(around)
    }
  }
  const links = new Set([...repeating].map(({ id }) => `#${id}`))
  const repeats = ({ localName, value }: Attr) => localName === 'href' && links.has(value)
  for (const use of uses) if ([...use.attributes].some(repeats)) use.remove()
}

/** The browser draws these again for every element that uses them. */
const STENCILS = 'pattern, mask, clipPath, marker'
const INSIDE = /url\(\s*["']?\s*#([^"')\s]+)/gi

/** Ids of everything that an element refers to */
const linksOf = (element: Element): string[] =>
  [...element.attributes].flatMap(({ localName, value }) =>
    localName === 'href' ? value.slice(1) : Array.from(value.matchAll(INSIDE), ([, id]) => id!),
  )

/** Removes references from one stencil to another: nested a few levels deep, they keep a browser busy for hours. */
function cutStencils(root: Element) {
  const stencils = new Set(Array.from(root.querySelectorAll(STENCILS), ({ id }) => id))
  const isPainted = (element: Element) =>
    element.localName !== 'use' && linksOf(element).some((id) => stencils.has(id))
  const painted = new Set<string>()
  for (const element of [...root.querySelectorAll('*')].filter(isPainted)) {
    for (let around: Element | null = element; around; around = around.parentElement) painted.add(around.id)
  }
  for (const element of root.querySelectorAll(`:is(${STENCILS}), :is(${STENCILS}) *`)) {
    if (element.localName === 'use' && linksOf(element).some((id) => painted.has(id))) element.remove()
    const paints = [...element.attributes].filter(({ value }) =>
      Array.from(value.matchAll(INSIDE)).some(([, id]) => stencils.has(id!)),
    )
    for (const attribute of paints) element.removeAttributeNode(attribute)
  }
}

/** More than any drawing needs */
const MAX_DRAWN = 100_000
/** The longest chain of references: a `use` of a shape that is painted with a stencil that contains a `use` */
const LINKS_DEEP = 3

/** Counts each element as often as it would be drawn. */
function drawsTooMuch(root: Element): boolean {
  const elements = [root, ...root.querySelectorAll('*')].reverse()
  const byId = new Map(elements.map((element) => [element.id, element]))
  const linked = elements.map((element) => linksOf(element).flatMap((id) => byId.get(id) ?? []))
  let drawn = new Map<Element, number>()
  for (let depth = 0; depth <= LINKS_DEEP; depth += 1) {
    const next = new Map<Element, number>()
    for (const [index, element] of elements.entries()) {
      const own = 1 + sumOf(linked[index]!.map((target) => drawn.get(target) ?? 0))
      const all = own + (next.get(element) ?? 0)
      next.set(element, all)
      const around = element.parentElement
      if (around) next.set(around, all + (next.get(around) ?? 0))
    }
    drawn = next
  }
  return drawn.get(root)! > MAX_DRAWN
}

/** Returns a drawing that fills its container's width; null if the text is invalid, too long or too much to draw. */
export function sanitizeChartSvg(text: string): Element | null {
  if (!text || text.length > LONGEST || /<!(DOCTYPE|ENTITY)/i.test(text)) return null
  const parsed = new DOMParser().parseFromString(text, 'image/svg+xml')
  const root = parsed.documentElement
  if (parsed.querySelector('parsererror') || root?.localName !== 'svg' || !isAllowed(root)) return null
  clean(root)
  cutRepetitions(root)
  cutStencils(root)
  if (drawsTooMuch(root)) return null
  const drawing = document.importNode(root, true)
  drawing.removeAttribute('width')
  drawing.removeAttribute('height')
  drawing.setAttribute('preserveAspectRatio', 'xMidYMid meet')
  drawing.setAttribute('style', 'display: block; width: 100%; height: auto')
  return drawing
}
