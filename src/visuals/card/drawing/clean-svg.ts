/**
 * A drawing that code of the coach's made is nobody's word. What passes here can neither load anything nor run, and
 * nothing of the text reaches the page in any other way.
 */

const LONGEST = 400_000
const SVG = 'http://www.w3.org/2000/svg'

const SHAPES =
  'svg g defs title desc path line polyline polygon rect circle ellipse text tspan clipPath mask pattern marker symbol use'
const PAINTS =
  'linearGradient radialGradient stop filter feGaussianBlur feOffset feMerge feMergeNode feFlood feComposite feColorMatrix feBlend feDropShadow feTurbulence feDisplacementMap feMorphology'
const ELEMENTS: ReadonlySet<string> = new Set(`${SHAPES} ${PAINTS}`.split(' '))

/** They would run, lead elsewhere, take the page's own looks or the runner's place on it. */
const ATTRIBUTES = /^(on.*|class|base|tabindex|autofocus|part|slot|is)$/
/** Whatever could name an address in a value. An escape could hide any of it. */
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

/** What repeats something that itself repeats grows without end. */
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

/** As wide as its place; null for what is no drawing */
export function sanitizeChartSvg(text: string): Element | null {
  if (!text || text.length > LONGEST || /<!(DOCTYPE|ENTITY)/i.test(text)) return null
  const parsed = new DOMParser().parseFromString(text, 'image/svg+xml')
  const root = parsed.documentElement
  if (parsed.querySelector('parsererror') || root?.localName !== 'svg' || !isAllowed(root)) return null
  clean(root)
  cutRepetitions(root)
  const drawing = document.importNode(root, true)
  drawing.removeAttribute('width')
  drawing.removeAttribute('height')
  drawing.setAttribute('preserveAspectRatio', 'xMidYMid meet')
  drawing.setAttribute('style', 'display: block; width: 100%; height: auto')
  return drawing
}
