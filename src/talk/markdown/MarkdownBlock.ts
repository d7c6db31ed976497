import { defineComponent, h } from 'vue'
import type { Draw, Drawings } from './drawings'
import type { MarkdownElement } from './parse'
import { createArrivingWords } from './arriving'

/** Renders one block of a text. */
export const MarkdownBlock = defineComponent(
  (props: { element: MarkdownElement; drawings: Drawings; arrives?: boolean }) => {
    const beginWriting = createArrivingWords()
    return () => {
      const write = props.arrives ? beginWriting() : (words: string) => [words]
      const draw: Draw = (nodes) =>
        nodes.flatMap((node) => (typeof node === 'string' ? write(node) : [drawOne(node)]))
      const drawOne = (element: MarkdownElement) =>
        props.drawings[element.tag]?.(element, draw) ?? h('span', draw(element.children))
      return drawOne(props.element)
    }
  },
  { props: ['element', 'drawings', 'arrives'] },
)
