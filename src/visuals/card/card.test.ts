/*
 * Mounts the card with a small story and moves a fake clock through it, checking what the runner
 * can read at each moment. `openCard` returns readers for the visible texts and `wait`, which
 * advances the clock; `see` has to be called after mounting, since playback is tested from the
 * moment the card comes into view. The last tests cover stories that are told only in part and
 * records that `readChartSpec` refuses.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { readChartSpec } from './spec'
import TrainingVisualizationCard from './TrainingVisualizationCard.vue'

const beats = [
  { kind: 'draw', caption: '一次训练一个点。' },
  { kind: 'focus', target: 'annotation:0', caption: '前五周。' },
  { kind: 'reveal', target: 'figure:beats', caption: '少了四下。' },
]
const chain = ['question', 'clarify', 'hypothesis', 'evidence', 'conclusion'].map((role) => ({
  role,
  label: '看',
  text: `关于${role}`,
}))
/**
 * The first figure has a value and the second has none. `figure` below reads the first `dd`, so it
 * follows the −4 that the story reveals.
 */
const spec = {
  kind: 'training_visualization',
  title: '配速与心率',
  figures: [
    { key: 'beats', label: '心率', value: -4, format: 'signed', unit: 'bpm' },
    { key: 'gone', label: '没有的', value: null },
  ],
  charts: [
    {
      chartType: 'scatter',
      xField: 'paceSecPerKm',
      yFields: ['avgBpm'],
      series: [300, 310, 320].map((pace) => ({ values: { paceSecPerKm: pace, avgBpm: 450 - pace } })),
      annotations: [{ kind: 'fit_line', label: '前五周', x1: 300, y1: 150, x2: 320, y2: 130 }],
    },
  ],
  story: { headline: '心率少四下', beats, chain },
}

/** Makes everything that is observed come into view */
let see = async () => {}
beforeEach(() => {
  // Only these are faked. Promises still run by themselves, so `nextTick` works without moving the
  // clock.
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'requestAnimationFrame', 'cancelAnimationFrame', 'performance'],
  })
  const watched: (() => void)[] = []
  // Waits for Vue first, so that observers created during that update are included. `splice(0)`
  // empties the list, so an observer is told once.
  see = async () => {
    await nextTick()
    watched.splice(0).forEach((tell) => tell())
  }
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      /**
       * Keeps the callback instead of watching anything; `see` later calls it with a single entry
       * that is in view.
       */
      constructor(tell: IntersectionObserverCallback) {
        watched.push(() => tell([{ isIntersecting: true }] as IntersectionObserverEntry[], this as never))
      }
      observe() {}
      disconnect() {}
    },
  )
  Element.prototype.getAnimations = () => []
})
afterEach(() => vi.useRealTimers())

function openCard(record: object = spec) {
  const card = mount(TrainingVisualizationCard, {
    props: { spec: readChartSpec(record as Record<string, unknown>)! },
    attachTo: document.body,
  })
  // Takes seconds. The extra `nextTick` lets Vue render what the last timer changed before a test
  // reads it.
  const wait = async (seconds: number) => {
    await vi.advanceTimersByTimeAsync(seconds * 1000)
    await nextTick()
  }
  return {
    card,
    wait,
    heading: () => card.get('h2').text(),
    figure: () => card.get('dd').text(),
    conclusion: () => card.get('[data-chain-role=conclusion]').text(),
    caption: () => card.get('[aria-live]').text(),
  }
}

test('a story shows its reasoning, then one beat after the other, and only at the end its headline, figure and conclusion', async () => {
  const { wait, heading, figure, conclusion, caption } = openCard()
  await see()
  // The clock stands at 2.5 s here, then at 5 s, 6.6 s and 7.6 s. Headline, figure and conclusion
  // are still held back at the first stop and shown at the last.
  await wait(2.5)
  expect([heading(), figure(), conclusion(), caption()]).toEqual([
    '配速与心率',
    '—',
    '看 …',
    '一次训练一个点。',
  ])
  await wait(0.5 + 2)
  expect(caption()).toBe('前五周。')
  await wait(1.6)
  expect(caption()).toBe('少了四下。')
  await wait(1)
  expect([heading(), figure(), conclusion()]).toEqual(['心率少四下', '−4.0次/分', '看 关于conclusion'])
})

test('a beat that the runner picks stays until they replay the story', async () => {
  const { card, wait, caption } = openCard()
  await see()
  await wait(1)
  await card.get('[aria-label^="第 2 拍"]').trigger('click')
  // Far longer than the 7.6 s in which the same story finishes above, so a beat that still
  // advanced by itself would be noticed.
  await wait(30)
  expect(caption()).toBe('前五周。')
  await card.get('[aria-label=重播]').trigger('click')
  expect(caption()).toBe('一次训练一个点。')
})

test.each([
  ['an incomplete beat', { ...spec.story, beats: [beats[0], { kind: 'focus', caption: ' ' }] }, false],
  ['a missing reasoning step', { ...spec.story, chain: chain.slice(1) }, true],
])('a story with %s shows no reasoning (its beats are played: $2)', (_, story, isTold) => {
  // A broken beat cancels the telling, so the figure shows its value at once. A broken chain only
  // drops the reasoning: the figure still starts as a dash and waits for its beat.
  const { card, figure } = openCard({ ...spec, story })
  expect(card.find('[data-chain-role]').exists()).toBe(false)
  expect(figure()).toBe(isTold ? '—' : '−4.0次/分')
})

test.each([
  ['of another kind', { ...spec, kind: 'training' }],
  ['without anything to draw', { ...spec, charts: [{ series: [] }] }],
  [
    'with a picture that has no headline',
    { ...spec, charts: [], visual: { kind: 'load_safety', data: { headline: ' ' } } },
  ],
  ['with an unknown concept', { ...spec, charts: [], concept: { id: 'toString' } }],
])('a record %s is not shown', (_, record) => {
  expect(readChartSpec(record)).toBeNull()
})
