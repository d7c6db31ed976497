/*
 * Measures how long the main thread is occupied by each stage of showing an activity's charts:
 * parsing, deriving the figures, mounting the preview and the full panel, hovering and zooming.
 * Each stage runs repeatedly and its median counts. The stages depend on their order, since later
 * ones use the figures and the mounted panel that earlier ones leave behind.
 */
import { createPinia } from 'pinia'
import { createApp, h, nextTick } from 'vue'
import type { TrainResultItem } from '@/lib/api/records'
import { segmentationLaps, segmentationOf } from '@/training/zones/segmentation'
import { readTrack } from '@/training/track'
import ActivityChartPanel from './ActivityChartPanel.vue'
import ActivityChartPreview from './ActivityChartPreview.vue'
import { readFigures, type ChartFigures } from './figures'

/** What the step itself takes and the frame that follows, without the wait between them. */
async function busyTime(step: () => unknown): Promise<number> {
  const start = performance.now()
  step()
  await nextTick()
  const scripted = performance.now() - start
  // The frame callback runs before layout and paint. A message posted from it arrives as a
  // separate task, normally after that work, so the difference includes the drawing but not the
  // wait for the frame.
  const drawn = await new Promise<number>((resolve) =>
    requestAnimationFrame(() => {
      const begin = performance.now()
      const { port1, port2 } = new MessageChannel()
      port1.addEventListener('message', () => resolve(performance.now() - begin))
      port1.start()
      port2.postMessage(null)
    }),
  )
  return scripted + drawn
}

async function medianTime(step: (round: number) => unknown): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < 31; round += 1) times.push(await busyTime(() => step(round)))
  // Index 15 is the middle of 31 sorted times, so a few slow rounds don't matter. The result is
  // rounded to a tenth of a millisecond.
  return Math.round(times.sort((a, b) => a - b)[15]! * 10) / 10
}

function readAnswer(answer: string): ChartFigures {
  const { trainResult, trainingLoadSegments }: TrainResultItem = JSON.parse(answer)
  const segmentation = segmentationOf(trainResult)
  return readFigures({
    track: readTrack(trainResult, 2)!,
    laps: segmentationLaps(segmentation),
    trainingLoadSegments: trainingLoadSegments ?? [],
    segmentation,
    isRide: false,
  })
}

/**
 * How many milliseconds the page is busy with the charts of one activity. It runs in a browser, on a page with the
 * theme, and takes the service's answer as text.
 */
export async function benchActivityChart(answer: string) {
  const place = document.body.appendChild(document.createElement('main'))
  // Assigned while `parseAndDerive` is measured, which therefore has to come before the first call
  // of `show`.
  let figures!: ChartFigures
  const show = (chart: typeof ActivityChartPanel | typeof ActivityChartPreview) => {
    const app = createApp({ render: () => h(chart, { figures }) }).use(createPinia())
    app.mount(place)
    return app
  }

  const parse = await medianTime(() => JSON.parse(answer))
  const parseAndDerive = await medianTime(() => {
    figures = readAnswer(answer)
  })
  let app = show(ActivityChartPreview)
  // Each round also includes unmounting the chart of the round before.
  const firstPicture = await medianTime(() => {
    app.unmount()
    app = show(ActivityChartPreview)
  })
  const open = await medianTime(() => {
    app.unmount()
    app = show(ActivityChartPanel)
  })

  // The panel from the last round of `open` is still mounted here; hovering and zooming both act
  // on it.
  const lanes = place.querySelector('[aria-label=时刻]')!
  const { left } = lanes.getBoundingClientRect()
  // Moves 10 pixels further each round, from 0 to 300, so that the pointer never stays in place.
  const hover = await medianTime((round) =>
    lanes.dispatchEvent(new PointerEvent('pointermove', { clientX: left + 10 * round, bubbles: true })),
  )
  const start = place.querySelector('[aria-label=开始时刻]')!
  const zoom = await medianTime(() =>
    start.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight' })),
  )
  app.unmount()
  place.remove()
  return { parse, derive: parseAndDerive - parse, firstPicture, open, hover, zoom }
}
