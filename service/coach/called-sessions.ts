import { daysBetween, type DateKey } from '../../src/lib/time.ts'
import type { Glance } from '../figures/glance.ts'
import { type Due, inWords } from '../figures/plan.ts'
import { kmOf } from './draft-told.ts'
import { clashOf } from './plan-changes-told.ts'
import { changesWished } from './plan-changes.ts'
import type { Wish } from './reading/change.ts'
import { allAhead } from './which-session.ts'

/** Sessions that are called neither by their day nor by their kind: 28 太长了，砍到 20; 后一堂换成慢跑 */

interface Called {
  of: readonly number[]
  /** What is wanted of them by now, where that alone tells which they are */
  known?: Wish
  /** What is said of them */
  wish: string
}

const SAME_KM = 0.5
const BY_LENGTH =
  /^(?:那么?|这|把|就|可是?|但是?)*(\d{1,2})(?:公里)?的?(?:[那这]?一?[个堂节次趟])?(?:(?:还是|也|有点|实在|真的|太)+[长多远累]了?[吧啊呀]?[\s，,]*|(?=[砍减改换缩降]))(.*)$/

export const callsByLength = (text: string): boolean => BY_LENGTH.test(text.trim())

/** What has become as long as that by the draft: 7 公里也多, where a run of 7 has just taken the place of repeats */
const madeSoLong = (glance: Glance, wishes: readonly Wish[], km: number): Wish | undefined =>
  wishes.find((wish) =>
    changesWished(glance, [wish]).some(({ before, after }) =>
      after.some((one) => !before.includes(one) && Math.abs(kmOf([one]) - km) <= SAME_KM),
    ),
  )

/** Those that are talked of come first, then the next one that is as long. */
function byLength(glance: Glance, wishes: readonly Wish[]): Called | null {
  const [, km, wish] = BY_LENGTH.exec(glance.question.trim()) ?? []
  if (!km) return null
  // 25 也多，20, of what was 28
  const saysSo = new RegExp(`(?<!\\d)${km}(?!\\d|[号日点组分])`)
  const known =
    wishes.filter(({ how }) => how.some((text) => saysSo.test(text))).at(-1) ??
    madeSoLong(glance, wishes, Number(km))
  if (known) return { of: known.of, known, wish: wish || '短一点' }
  const long = allAhead(glance).filter(({ session }) => Math.abs(session.km - Number(km)) <= SAME_KM)
  const due = long.find(({ session }) => wishes.some(({ of }) => of.includes(session.plan.id))) ?? long[0]
  return due ? { of: [due.session.plan.id], wish: wish || '短一点' } : null
}

const LATER = /^(?:那么?|就|把|好的?|行|嗯)*[\s，,]*(?:后面?那?一?|第二|[那这]一?)[堂节次个]课?的?/
const BOTH = /^(?:那么?|就|把|好的?|行|嗯)*[\s，,]*(?:两|2)[堂节次个天]的?都?/
/** 想换 takes him at his word. */
const ACCEPTS = /^(?:好的?|行|嗯+|那么?|就|我?想|要|可以)*[\s，,]*[换改](?:一?下|掉|了)?[吧啊呗]*$/
const EASIER = /^(?:那么?|就|都|好的?|行|我?想|给我|帮我)*[\s，,]*[换改]成?(?:慢跑|轻松跑|恢复跑)/

/** As it stands in the plan; the draft only knows what became of it. */
const plannedAs = ({ day, session }: Due, glance: Glance): number[] =>
  allAhead(glance)
    .filter((due) => inWords(due.session) === inWords(session))
    .sort((one, other) => Math.abs(daysBetween(day, one.day)) - Math.abs(daysBetween(day, other.day)))
    .slice(0, 1)
    .map((due) => due.session.plan.id)

/** 周六的改成 18, of the one that his draft has put there, be it in exchange for another */
export function standingThere(glance: Glance, wishes: readonly Wish[], days: readonly DateKey[]): number[] {
  const going = wishes.filter(({ does }) => does === 'move' || does === 'swap')
  const moved = going.filter(({ to }) => to && days.includes(to)).flatMap(({ of }) => of)
  if (moved.length) return moved
  const arrived = changesWished(glance, going)
    .filter(({ date }) => days.includes(date))
    .flatMap(({ before, after }) => after.filter((one) => !before.includes(one)))
  return allAhead(glance)
    .filter(({ session }) => arrived.includes(session.plan.details!))
    .map(({ session }) => session.plan.id)
}

/** 后一堂, of the two of which he has just said that his draft puts them side by side */
function ofClash(glance: Glance, wishes: readonly Wish[]): Called | null {
  // 换成慢跑吧, after what stands on a day, is of that day.
  if (wishes.every(({ does }) => does === 'open')) return null
  const text = glance.question.trim()
  const isBoth = BOTH.test(text)
  const rest = text.replace(isBoth ? BOTH : LATER, '')
  const wish = ACCEPTS.test(text) ? '换成慢跑' : rest !== text || EASIER.test(text) ? rest : null
  const pair = wish ? clashOf(glance, changesWished(glance, wishes)) : undefined
  return pair
    ? { of: (isBoth ? pair : pair.slice(1)).flatMap((due) => plannedAs(due, glance)), wish: wish! }
    : null
}

export const sessionsCalled = (glance: Glance, wishes: readonly Wish[]): Called | null =>
  byLength(glance, wishes) ?? ofClash(glance, wishes)

/** What is said next is of these: what is wanted of them by now stands last, open where that is nothing yet. */
export function withLast(wishes: readonly Wish[], { of, known }: Called): readonly Wish[] {
  if (known) return [...wishes.filter((wish) => wish !== known), known]
  const isTheirs = (wish: Wish) => wish.of.length > 0 && wish.of.every((id) => of.includes(id))
  const theirs = wishes.filter(isTheirs)
  const others = wishes.filter((wish) => !isTheirs(wish))
  return [...others, ...(theirs.length ? theirs : [{ does: 'open' as const, of, how: [''] }])]
}
