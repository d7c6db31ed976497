/*
 * Maps each tag of a laid-out reply to the Vue nodes that show it, on top of the general Markdown
 * renderers. A renderer gets the element and `draw`, which renders its children through the same
 * map. `replyRenderers` serves any reply; `writingRenderers` differs only in how it shows figures
 * while the text is being written.
 */
import { ArrowRight, TriangleAlert } from '@lucide/vue'
import { Comment, h } from 'vue'
import { prefersReducedMotion } from '@/lib/motion'
import { playAnimation } from '@/talk/markdown/arriving'
import {
  markdownRenderers,
  renderAs,
  type ElementRenderer,
  type ElementRenderers,
} from '@/talk/markdown/renderers'
import type { MarkdownElement } from '@/talk/markdown/parse'
import ChartInWords from '../cards/chart/ChartInWords.vue'
import { chartKeyOf } from '../cards/chart/placed'
import AiCitationPopover from './citations/AiCitationPopover.vue'
import PaceLadder from './layout/PaceLadder.vue'
import LiveNumber from './live/LiveNumber.vue'
import PenLine from './PenLine.vue'
import { leadsNowhere } from './references'

const intentIcon = 'mr-1 inline size-[1.1em] align-[-0.2em]'
/**
 * Also used by `penned-do`, so that the first thing to do looks the same apart from its line.
 */
const drawDo: ElementRenderer = ({ children }, draw) =>
  h('span', { class: 'font-semibold' }, [
    h(ArrowRight, { class: [intentIcon, 'text-brand'] }),
    ...draw(children),
  ])

/** A link or picture with the key of a chart is replaced by that chart; one that leads nowhere is left out. */
const drawTarget =
  (otherwise: ElementRenderer): ElementRenderer =>
  (element, draw) => {
    // The chart is looked up first, so an address that names one is never dropped as leading
    // nowhere.
    const { href, tag } = element
    const chartKey = chartKeyOf(href!)
    if (chartKey) return h(ChartInWords, { chartKey })
    // A comment node shows nothing, so the words of a dropped link disappear with it.
    return leadsNowhere(href!, tag === 'img') ? h(Comment) : otherwise(element, draw)
  }

/** How the elements of the coach's Markdown are rendered */
export const replyRenderers: ElementRenderers = {
  ...markdownRenderers,
  a: drawTarget(markdownRenderers.a!),
  img: drawTarget(markdownRenderers.img!),
  lead: renderAs('p', 'text-xl leading-8 font-medium'),
  rest: renderAs('span', 'block pt-2 text-base leading-7 font-normal'),
  'section-title': renderAs('p', 'font-semibold transition-[padding] not-first:pt-5'),
  reason: renderAs('p', 'transition-[padding] not-first:pt-3'),
  'reason-lead': renderAs('strong', 'font-semibold'),
  explanation: renderAs('span', 'block text-muted-foreground'),
  metric: renderAs('span', 'whitespace-nowrap'),
  do: drawDo,
  /** The first thing to do, underlined with the pen */
  'penned-do': (element, draw) => h(PenLine, () => drawDo(element, draw)),
  // With `box-decoration-clone` each line of a wrapped warning gets its own padding and rounded
  // corners.
  stop: ({ children }, draw) =>
    h(
      'span',
      {
        class: 'box-decoration-clone rounded-xs bg-warning px-1 py-0.5 font-semibold text-warning-foreground',
      },
      [h(TriangleAlert, { class: intentIcon }), ...draw(children)],
    ),
  'plain-do': renderAs('span', ''),
  // The source's text is in `value`; there are no children to draw.
  cite: ({ value }) => h(AiCitationPopover, { content: value! }),
  // `value` is the key, such as `pace:3:51`, while the children are the figure as the answer wrote
  // it.
  live: ({ value, children }, draw) => h(LiveNumber, { value: value! }, () => draw(children)),
  'pace-ladder': ({ children: [table] }, draw) =>
    h(PaceLadder, { table: table as MarkdownElement }, () => draw([table!])),
}

/**
 * The colour holds for 55% of the time, 495 of 900 ms, and then fades.
 */
const MARKER: Keyframe[] = [
  { backgroundColor: 'var(--highlight)' },
  { backgroundColor: 'var(--highlight)', offset: 0.55 },
  { backgroundColor: 'transparent' },
]

/** While the coach writes, new figures are highlighted for a moment, unless the runner prefers reduced motion. */
export const writingRenderers: ElementRenderers = {
  ...replyRenderers,
  // Replaces the plain `metric`, so its class must keep figures on one line here too.
  metric: ({ children }, draw) =>
    h(
      'span',
      {
        class: 'whitespace-nowrap',
        // Runs when the span is mounted, so a redraw that keeps the span doesn't highlight the
        // figure again.
        onVnodeMounted: ({ el }) => prefersReducedMotion() || playAnimation(el as HTMLElement, MARKER, 900),
      },
      draw(children),
    ),
}
