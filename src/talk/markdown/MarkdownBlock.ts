/*
 * Walks a parsed element recursively: strings go to a writer that can fade in new words, nested
 * elements to the renderer for their tag.
 */
import { defineComponent, h } from 'vue'
import type { ElementRenderers, RenderNodes } from './renderers'
import type { MarkdownElement } from './parse'
import { createArrivingWords } from './arriving'

/** Renders one block of a text. */
export const MarkdownBlock = defineComponent(
  (props: { element: MarkdownElement; drawings: ElementRenderers; arrives?: boolean }) => {
    // Made once per block, because it remembers how much text was written; made anew in each
    // render, it would fade in the whole block again.
    const beginWriting = createArrivingWords()
    return () => {
      const write = props.arrives ? beginWriting() : (words: string) => [words]
      const draw: RenderNodes = (nodes) =>
        nodes.flatMap((node) => (typeof node === 'string' ? write(node) : [drawOne(node)]))
      // A tag without a renderer still shows its children, in a plain span.
      const drawOne = (element: MarkdownElement) =>
        props.drawings[element.tag]?.(element, draw) ?? h('span', draw(element.children))
      return drawOne(props.element)
    }
  },
  { props: ['element', 'drawings', 'arrives'] },
)
