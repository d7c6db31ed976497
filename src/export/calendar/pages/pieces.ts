import { html, type Markup } from '@/capture/html'
import { formatClock } from '@/lib/durations'
import { sumOf } from '@/lib/checks'
import { monthDayLabel } from '@/lib/time'
import { paceText, paceWithoutUnit } from '@/training/quantities'
import { intensityColor } from '@/training/zones/anchors'
import { notesOf, type PageContent, type TrainingCalendar } from '../content/calendar'
import type { DoneTraining, Lap } from '../content/done'
import { INTENSITIES, ZONE_LABELS } from '../content/words'

/** Parts that several pages have in common */

/** Facts in a row with dots between them. Lines break between facts rather than inside one. */
export const factsMarkup = (...facts: unknown[]): Markup[] =>
  facts.filter(Boolean).map((fact, index) => html`${index > 0 && ' · '}<span class="fact">${fact}</span>`)

/** The colour of an element, and the deeper one for its text */
export const zoneColorStyle = (color: string): string =>
  `--zone: ${color}; --zone-deep: ${color.replace(')', '-deep)')}`

export const labelMarkup = ({ label, intensity, isEdited }: DoneTraining): Markup | false =>
  label !== '' &&
  html`<span class="label" style="${zoneColorStyle(intensityColor(intensity))}"
    >${label}${isEdited && html` <i title="你核对过">✎</i>`}</span
  >`

// ---- Laps ----

const LONGEST_PIECE = 48
/** The relative width of a lap, limited so that a long one leaves room for the others */
const widthOf = ({ metres, isWalk }: Lap) =>
  Math.round(Math.max(isWalk ? 3 : 2, Math.min(LONGEST_PIECE, (metres / 1000) * 12)))

/** One gradient for all laps: over a whole year, an element for each would be too much for a phone. */
export function lapStrip({ laps }: DoneTraining): Markup | false {
  if (laps.length < 2) return false
  const whole = sumOf(laps.map(widthOf))
  let end = 0
  const parts = laps.flatMap((lap) => {
    const start = end
    end += (100 * widthOf(lap)) / whole
    const color = lap.isWalk ? 'var(--border)' : intensityColor(lap.intensity)
    const edge = `calc(${end.toFixed(1)}% - 1px)`
    return [`${color} ${start.toFixed(1)}% ${edge}`, `var(--background) ${edge} ${end.toFixed(1)}%`]
  })
  return html`<i
    class="strip"
    role="img"
    aria-label="这堂课按圈的强度"
    style="background: linear-gradient(90deg, ${parts.join(', ')})"
  ></i>`
}

const FASTEST = 150
const SLOWEST = 480
const speedOf = (pace: number) =>
  Math.round(Math.max(6, Math.min(100, (100 * (SLOWEST - pace)) / (SLOWEST - FASTEST))))

const lapRow = (lap: Lap, index: number): Markup =>
  html`<li style="${zoneColorStyle(intensityColor(lap.intensity))}">
    <small>${index + 1}</small>
    <span>${lap.isWalk ? `${Math.round(lap.metres)} 米` : `${(lap.metres / 1000).toFixed(2)} 公里`}</span>
    <span>${lap.pace !== null && !lap.isWalk && html`<i style="width: ${speedOf(lap.pace)}%"></i>`}</span>
    <span>${lap.isWalk ? formatClock(lap.seconds) : paceWithoutUnit(lap.pace)}</span>
    <small>${lap.isWalk ? '走路休息' : lap.label || '强度未知'}${lap.isCorrected && ' · 校'}</small>
  </li>`

/** How many walking rests there were, and how long they took. The last lap doesn't count. */
export function walkingRecoveries({ laps }: DoneTraining): { count: number; time: string } | null {
  const rests = laps.slice(0, -1).filter(({ isWalk }) => isWalk)
  const time = formatClock(sumOf(rests.map(({ seconds }) => seconds)))
  return rests.length ? { count: rests.length, time } : null
}

/** `whole` is the total time, if it isn't shown elsewhere. */
export function runDetail(run: DoneTraining, { opens }: PageContent, whole = ''): Markup | false {
  if (!opens) return false
  const { laps, parts, name, label } = run
  const paces = laps.flatMap(({ pace, isWalk }) => (pace && !isWalk ? pace : []))
  const rests = walkingRecoveries(run)
  const corrected = laps.filter(({ isCorrected }) => isCorrected).length
  const facts = [
    label && name,
    laps.length > 0 && `${laps.length} 圈`,
    whole,
    run.isRun && run.pace && `均 ${paceText(run.pace)}`,
    paces.length > 1 &&
      `最快 ${paceWithoutUnit(Math.min(...paces))} · 最慢 ${paceWithoutUnit(Math.max(...paces))}`,
    rests && `走路休息 ${rests.time}`,
    parts > 1 && `由 ${parts} 条记录合并`,
    corrected > 0 && `标「校」的 ${corrected} 圈按场地标准距离校正过`,
  ].filter(Boolean)
  return html`<div class="detail">
    <p class="facts">
      ${facts.length ? facts.map((fact) => html`<span>${fact}</span>`) : '这节没有更细的说明'}
    </p>
    ${
      laps.length > 0 &&
      html`<ol class="laps">
        ${laps.map(lapRow)}
      </ol>`
    }
  </div>`
}

// ---- Legend, header and footer ----

/** The intensities of the laps on the page, from easy to hard */
export function legendOf({ done }: TrainingCalendar): Markup | false {
  const known = new Set(done.flatMap(({ laps }) => laps.map(({ intensity }) => intensity)))
  const shown = INTENSITIES.filter((intensity) => known.has(intensity))
  return (
    shown.length > 0 &&
    html`<ul class="legend">
      ${shown.map(
        (intensity) =>
          html`<li style="${zoneColorStyle(intensityColor(intensity))}">${ZONE_LABELS[intensity]}</li>`,
      )}
    </ul>`
  )
}

export const pageHeader = (title: string, ...facts: unknown[]): Markup =>
  html`<header>
    <p>Strivon 训练日历</p>
    <h1>${title}</h1>
    <p class="quiet">${factsMarkup(...facts)}</p>
  </header>`

/** A page that is shown inside another one names no day, because it is only made when somebody reads it. */
export const pageFooter = (calendar: PageContent, notes = notesOf(calendar)): Markup =>
  html`<footer class="notes">
    ${notes.join('')}
    ${(calendar.isFile || !calendar.opens) && html`<p>导出于 ${monthDayLabel(calendar.today)}</p>`}
  </footer>`
