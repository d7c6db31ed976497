// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { sanitizeChartSvg } from './clean-svg'

/**
 * Both namespaces are needed: without the first, the root isn't an SVG element and is rejected;
 * without the second, `xlink:href` has an undeclared prefix and the text doesn't parse.
 */
const SVG = 'xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"'
/**
 * Returns the markup inside the root, or undefined if the whole drawing was rejected. Namespace
 * declarations that serialising adds are cut, so that the tests can compare plain markup.
 */
const cleaned = (inside: string, root = '') =>
  sanitizeChartSvg(`<svg ${SVG} ${root}>${inside}</svg>`)?.innerHTML.replaceAll(/ xmlns(:\w+)?="[^"]*"/g, '')

test.each([
  ['a script', '<script>alert(1)</script>'],
  ['an embedded page', '<foreignObject><iframe src="https://a.example"/></foreignObject>'],
  ['a style sheet', '<style>@import "https://a.example/x.css"</style>'],
  ['a picture from elsewhere', '<image href="https://a.example/x.png"/>'],
  ['a link', '<a href="https://a.example"><rect/></a>'],
  ['an animation that changes a link', '<set attributeName="href" to="javascript:alert(1)"/>'],
  ['an HTML element', '<div xmlns="http://www.w3.org/1999/xhtml"/>'],
  ['a comment', '<!-- <script/> -->'],
])('%s is removed, and the text beside it stays', (_, hostile) => {
  // The exact match also proves that the surrounding group survives and that nothing of the
  // removed element is left behind.
  expect(cleaned(`<g>${hostile}<text>4:51</text></g>`)).toBe('<g><text>4:51</text></g>')
})

test.each([
  'onload="alert(1)"',
  'ONCLICK="alert(1)"',
  'class="fixed inset-0"',
  'tabindex="0"',
  'style="fill: url(https://a.example/#x)"',
  `fill="URL( 'https://a.example/#x')"`,
  String.raw`style="fill: u\72l(https://a.example)"`,
  `style="mask: image-set('https://a.example/x.png' 1x)"`,
  'style="width: expression(alert(1))"',
  'style="fill: JavaScript:alert(1)"',
])('the attribute %s is removed, and the shape stays', (attribute) => {
  // Accepts both ways to serialise an empty element, `<rect/>` and `<rect></rect>`. The width
  // proves that harmless attributes of the same element are kept.
  expect(cleaned(`<rect ${attribute} width="4"/>`)).toMatch(/^<rect width="4"\s*(\/>|><\/rect>)$/)
})

test('references within the drawing stay, references to other files are removed', () => {
  const drawing = cleaned(
    '<defs><path id="a"/></defs><use href="#a"/><use xlink:href="#a"/><use href="b.svg#a"/><rect fill="url(#a)" style="fill: url( \'#a\' )"/>',
  )
  // Two `use` elements, the fill and the style make four. The id itself has no `#` and doesn't
  // count.
  expect(drawing?.match(/#a/g)).toHaveLength(4)
  expect(drawing).not.toContain('b.svg')
})

// Each group uses the one before it twice, so 30 levels would draw the path 2^30 times, about a
// billion.
test('a `use` of something that itself contains a `use` is removed', () => {
  const doubled = Array.from(
    { length: 30 },
    (_, index) => `<g id="n${index + 1}"><use href="#n${index}"/><use href="#n${index}"/></g>`,
  )
  const drawing = cleaned(`<path id="n0"/>${doubled.join('')}<use href="#n30"/>`)
  // The two that remain are those in `n1`, which point at the plain path `n0`. From `n2` on, the
  // target contains a `use` itself.
  expect(drawing?.match(/<use/g)).toHaveLength(2)
})

test.each([
  ['pattern', (id: string) => `<rect fill="url(#${id})"/>`],
  ['mask', (id: string) => `<rect mask="url( '#${id}' )"/>`],
  ['clipPath', (id: string) => `<rect style="clip-path: url(#${id})"/>`],
  ['marker', (id: string) => `<path marker-mid="url(#${id})"/>`],
  ['pattern', (id: string) => `<use href="#shape-${id}"/>`],
])('references from one %s to another are removed', (name, paintedWith) => {
  // Each stencil refers twice to the level before it. The shape next to it is painted with that
  // same level, which gives the last row an indirect route from stencil to stencil through a
  // `use`.
  const levels = Array.from({ length: 30 }, (_, level) => {
    const inside = paintedWith(`n${level}`)
    const shape = `<rect id="shape-n${level}" fill="url(#n${level})"/>`
    return `<${name} id="n${level + 1}">${inside}${inside}</${name}>${shape}`
  })
  const drawing = cleaned(`<${name} id="n0"><rect/></${name}>${levels.join('')}${paintedWith('n30')}`)!
  const stencils = new RegExp(`<${name}.*?</${name}>`, 'g')
  // The stencils themselves stay, `n0` and the 30 built on it; only their links to each other go.
  expect(drawing.match(stencils)).toHaveLength(31)
  expect(drawing.match(stencils)!.join('')).not.toMatch(/#n\d/)
  // The reference from outside the stencils is kept, because a single step into a stencil doesn't
  // multiply.
  expect(drawing.replaceAll(stencils, '')).toContain('n30')
})

test('a small shape may be repeated often, a large one only a few times', () => {
  const drawn = (shapes: number, times: number) =>
    cleaned(`<g id="a">${'<path/>'.repeat(shapes)}</g>${'<use href="#a"/>'.repeat(times)}`) !== undefined
  // The first two cases draw some 25,000 and 20,000 elements, the third about 25 million, which is
  // over the limit of 100,000. Its text has fewer than 400,000 characters, so it is the count that
  // rejects it and not the length.
  expect([drawn(3, 5000), drawn(5000, 3), drawn(5000, 5000)]).toEqual([true, true, false])
})

test('a drawing fills the width of its container and can’t cover the page', () => {
  const drawing = sanitizeChartSvg(
    `<svg ${SVG} width="9000" height="9000" viewBox="0 0 4 3" onload="alert(1)" style="position: fixed; inset: 0"/>`,
  )!
  // The parser builds a document of its own, so the result has to be imported before it belongs to
  // the page.
  expect(drawing.ownerDocument).toBe(document)
  expect(drawing.getAttribute('viewBox')).toBe('0 0 4 3')
  // The style is replaced as a whole and not merged, so nothing of `position: fixed` can remain.
  expect(drawing.getAttribute('style')).toBe('display: block; width: 100%; height: auto')
  expect(drawing.getAttributeNames().filter((name) => /^on|width|height/.test(name))).toEqual([])
})

test.each([
  ['an empty text', ''],
  ['an entity', `<!DOCTYPE svg [<!ENTITY a "a">]><svg ${SVG}/>`],
  ['an incomplete drawing', `<svg ${SVG}><g>`],
  ['a root element in capitals', '<SVG xmlns="http://www.w3.org/2000/svg"/>'],
  ['a root element outside the SVG namespace', '<svg/>'],
  ['an XHTML root element', '<svg xmlns="http://www.w3.org/1999/xhtml"/>'],
  ['a text that is too long', `<svg ${SVG}>${' '.repeat(400_000)}</svg>`],
])('%s is rejected', (_, text) => {
  // The last text reaches the limit with its spaces alone, and the tags around them push it over.
  expect(sanitizeChartSvg(text)).toBeNull()
})
