/*
 * Builds what appears when a planned session is opened: its note and reasons, a pace ruler, the
 * steps of a run and the exercises with their sets. planDetail is the entry point and puts these
 * sections in order, dropping those that have nothing to show. The month grid's session list and
 * the table page both call it. The checkboxes made here carry keys and sit in a data-rounds
 * section, which is how the page script finds them to restore, save and count ticks.
 */
import { html, type Markup } from '@/capture/html'
import { reasonsOf } from '@/training/plan/reasons'
import { describePacePosition, firstPaceRange, layoutPaceRuler } from '@/training/plan/pace-ruler'
import { mainWork, segmentsOfRun } from '@/training/plan/segments'
import { stepsOfRun } from '@/training/plan/steps'
import { isPlanRunSession } from '@/training/plan/words'
import { sumOf } from '@/lib/checks'
import { sessionAuxBlocks, type AuxItem } from '@/training/session/blocks'
import { zoneCssVar } from '@/training/workout/zone-names'
import type { PageContent, TrainingCalendar } from '../content/calendar'
import type { PlannedTraining } from '../content/planned'
import { joined } from '../content/words'
import { factsMarkup, zoneColorStyle } from './pieces'

/** What to do in a planned session, and why, with sets that can be ticked off */

const MAX_ROUNDS = 12
/**
 * Numbers the sets that get a checkbox: 3 sets give 1, 2, 3. A single set, more than 12 sets, or
 * an item without a label for its repetitions gives none. The checkboxes and their total both come
 * from here, so they can't disagree.
 */
const roundsOf = ({ sets = 0, repsLabel }: AuxItem) =>
  repsLabel && sets > 1 && sets <= MAX_ROUNDS ? Array.from({ length: sets }, (_, index) => index + 1) : []

/** The note on the session, and the coach's reasons for it */
function notesAndReasons({ session }: PlannedTraining): unknown[] {
  const { note } = session
  const found = reasonsOf(session)
  // Collects the reasons' texts only for comparison: a note that repeats one of them word for word
  // is left out, so that the same sentence isn't printed twice.
  const reasons = found ? [found.lead, ...found.more.map(({ text }) => text)] : []
  return [
    note && !reasons.includes(note) && html`<p class="note">${note}</p>`,
    found &&
      html`<section class="why">
        <h4>教练的思路</h4>
        <p>${found.lead}</p>
        ${found.more.map(({ label, text }) => html`<p><small>${label}</small> ${text}</p>`)}
      </section>`,
  ]
}

function paceRuler({ session }: PlannedTraining, { paces }: TrainingCalendar): Markup | false {
  if (!isPlanRunSession(session)) return false
  // The segments of the main work come before the session itself, so the pace of the whole session
  // is the last candidate.
  const pace = firstPaceRange([...mainWork(segmentsOfRun(session)), session])
  const position = describePacePosition(pace, paces)
  if (!position) return false
  const { parts, marker } = layoutPaceRuler(position, paces)
  // The drawing is hidden from screen readers, and the sentence below it gives the position in
  // words.
  return html`<h4>这节的配速</h4>
    <div class="ruler" aria-hidden="true">
      <u style="left: ${marker.left}%; width: ${marker.width}%"></u>
      ${parts.map(
        ({ band, isRelated, width }) =>
          html`<span
            class="${isRelated && 'here'}"
            style="width: ${width}%; ${band && zoneColorStyle(`var(${zoneCssVar(band.zone)})`)}"
            >${band?.name}</span
          >`,
      )}
    </div>
    <p>${position.sentence}。</p>`
}

/** Changes 4'40" to 4:40, as on the rest of the page. */
const asClocks = (pace: string) => pace.replaceAll(/(\d+)'(\d\d)" ?/g, '$1:$2')

function steps({ session }: PlannedTraining, { paces }: TrainingCalendar): Markup | false {
  // Anything but a planned run has no steps, so the section disappears. One step with a note is
  // shown, one step without notes isn't, and two steps are shown in any case.
  const found = isPlanRunSession(session) ? stepsOfRun(session, { table: paces }) : []
  // The session's heading already describes a single step without notes.
  return (
    (found.length > 1 || Boolean(found[0]?.notes.length)) &&
    html`<h4>怎么安排</h4>
      <ol class="steps">
        ${found.map(
          ({ role, name, amount, pace, notes }) =>
            html`<li>
              <small>${role}</small>
              <span
                ><b>${amount}</b> ${factsMarkup(name, asClocks(pace))}
                <small>${factsMarkup(...notes.map(asClocks))}</small></span
              >
            </li>`,
        )}
      </ol>`
  )
}

/**
 * The key stands for one exercise of one plan. Adding the round makes it unique for each checkbox,
 * so the third set is saved under the key ending in |3.
 */
function exerciseOf(item: AuxItem, key: string): Markup {
  const { name, dose, load, rest, cue } = item
  return html`<li>
    <div>
      <b>${name || '动作'}</b> ${joined(dose, load, rest && `组间 ${rest}`)}
      ${cue && html`<p><small>${cue}</small></p>`}
      <div class="rounds">
        ${roundsOf(item).map(
          (round) =>
            html`<label
              ><input
                type="checkbox"
                data-key="${key}|${round}"
                aria-label="第 ${round} 组：${item.repsLabel}"
              /><span>${item.repsLabel}</span></label
            >`,
        )}
      </div>
    </div>
  </li>`
}

/**
 * Ticks are stored under the calendar's title, the plan's date and its position among all plans.
 * The plan must be the very object from calendar.planned, because indexOf compares by identity.
 * Changing any part of the key makes the browser lose track of earlier ticks.
 */
function exercises(plan: PlannedTraining, calendar: TrainingCalendar): Markup | false {
  const blocks = sessionAuxBlocks(plan.session)
  // One list across all blocks, so that equal positions in different blocks get different keys:
  // after two exercises in the first block, the second block starts at 2. The blocks rendered
  // below must be these same objects, or indexOf wouldn't find their items.
  const items = blocks.flatMap((block) => [...(block.exercises ?? []), ...(block.items ?? [])])
  // Counts checkboxes rather than sets: exercises with 3 sets, 4 sets and 1 set give 7. This is
  // the maximum of the progress bar, which only appears from two checkboxes on.
  const rounds = sumOf(items.map((item) => roundsOf(item).length))
  // The same in every export of this calendar, so that sets stay ticked off
  const key = [calendar.title || '训练日历', plan.date, calendar.planned.indexOf(plan)].join('|')
  return (
    blocks.length > 0 &&
    html`<section data-rounds>
      ${
        rounds > 1 &&
        html`<p data-tool hidden>
          已做完 <output>0</output> / ${rounds} 组
          <progress max="${rounds}" value="0" aria-label="已完成的组数"></progress>
          <small>本机勾选，不代表训练记录</small>
        </p>`
      }
      ${blocks.map(
        ({ title, meta, note, exercises = [], items: drills = [], blocks: lines = [] }) =>
          html`<h4>${joined(title, meta)}</h4>
            <ol class="steps">
              ${[...exercises, ...drills].map((item) => exerciseOf(item, `${key}|${items.indexOf(item)}`))}
              ${lines.map((line) => html`<li>${line}</li>`)}
            </ol>
            ${note && html`<p class="quiet">${note}</p>`}`,
      )}
    </section>`
  )
}

/**
 * Gives false when sessions can't be opened. Otherwise there is always a box, with a fallback
 * sentence if no section has content.
 */
export function planDetail(plan: PlannedTraining, calendar: PageContent): Markup | false {
  if (!calendar.opens) return false
  const parts = [
    ...notesAndReasons(plan),
    paceRuler(plan, calendar),
    steps(plan, calendar),
    exercises(plan, calendar),
  ].filter(Boolean)
  return html`<div class="detail">
    ${parts.length ? parts : html`<p class="quiet">这节没有更细的说明</p>`}
  </div>`
}
