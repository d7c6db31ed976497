import { parseDurationSeconds } from '@/lib/durations'
import { pace, type Quantity } from '@/training/quantities'
import { paceFromText } from '@/training/workout/coach-words'
import { PLAN_RACES } from '@/training/plan/goals'
import type { ProfileFact } from './progress'

/** What the coach read about the runner comes as text. Here it becomes figures and small charts. */

export interface FactTile {
  key: string
  label: string
  main: string
  /** `main`, with the unit apart if it is a figure */
  quantity: Quantity
  note: string
  /** Several figures of one kind, such as the kilometres of each of the last weeks */
  series: { unit: string; bars: { value: number; percent: number; isPeak: boolean }[] } | null
  bests: BestGroup[] | null
  goalPace: Quantity | null
  /** The tile says how much the runner has recently done of one kind of session. */
  isAnchor: boolean
}

interface BestGroup {
  title: string
  items: { distance: string; time: string }[]
}

/** Phrases meant for the coach, and what the runner reads instead */
const PLAIN: readonly [string, string][] = [
  ['**', ''],
  ['他最近没练过这一类，这一类的量按参考资料定，不要拿别的课型的数字来凑', '最近没有这类记录'],
  ['他最近没练过，按参考资料定', '最近没有这类记录'],
  ['这是附着在轻松跑后面的短课，不是独立的大课', '多是轻松跑后面附带的短加速'],
  [
    '（外部配速负荷，由时长与强度积分出来的剂量代理，不是心率推的；只能和他自己比）',
    '（按配速和时长算的训练负荷，只和你自己以前比）',
  ],
]
const inPlainWords = (text: string) =>
  PLAIN.reduce((plain, [phrase, instead]) => plain.replaceAll(phrase, instead), text).trim()

const ANCHOR = '课型锚点'
const KEEPS_NOTE = /跑量|统计窗口|阈值配速/

/** The note is in brackets at the end, or follows a dash. */
function splitNote(text: string): { main: string; note: string } {
  const [, main, note] =
    /^(.*)[（(]([^（()）]*\S[^（()）]*)[)）]$/s.exec(text) ?? /^(.+?)——(.*\S.*)$/s.exec(text) ?? []
  return note === undefined ? { main: text, note: '' } : { main: main!.trim(), note: note.trim() }
}

function readSeries(text: string): FactTile['series'] {
  const [, figures = '', unit = ''] = /^(.*?)\s*([A-Za-z]*|%)$/s.exec(text) ?? []
  const values = figures
    .split(/[/、,，\s]+/)
    .filter(Boolean)
    .map(Number)
  if (values.length < 2 || !values.every(Number.isFinite)) return null
  const peak = Math.max(...values)
  const bars = values.map((value) => ({
    value,
    percent: peak > 0 ? Math.round((value / peak) * 100) : 0,
    isPeak: peak > 0 && value === peak,
  }))
  return { unit: unit === 'km' ? '公里' : unit, bars }
}

// ---- Best times ----

/** A distance belongs to the first group that ends beyond it. */
const BEST_GROUPS = [
  { title: '冲刺', below: 800 },
  { title: '中距离', below: 3000 },
  { title: '长距离', below: 21_097.5 },
  { title: '马拉松', below: Infinity },
] as const
const OTHER = '其他'

function metresIn(name: string): number | null {
  if (/半程|半马/.test(name)) return 21_097.5
  if (/全程|全马|^马拉松$/.test(name)) return 42_195
  const [, figure, unit] = /([\d.]+)\s*(km|公里)?/i.exec(name) ?? []
  return Number(figure) ? Number(figure) * (unit ? 1000 : 1) : null
}

const BEST = /^(.*\S)\s+(\d{1,3}:\d\d(?::\d\d)?)$/s

function groupBests(text: string): BestGroup[] {
  const groups = new Map<string, BestGroup>(
    [...BEST_GROUPS, { title: OTHER }].map(({ title }) => [title, { title, items: [] }]),
  )
  for (const entry of text.split('·').map((part) => part.trim())) {
    if (!entry) continue
    const [, distance = entry, time = ''] = BEST.exec(entry) ?? []
    const metres = metresIn(distance)
    const group = metres === null ? null : BEST_GROUPS.find(({ below }) => metres < below)
    groups.get(group?.title ?? OTHER)!.items.push({ distance, time })
  }
  return [...groups.values()].filter(({ items }) => items.length)
}

// ---- A goal ----

function goalPaceIn(text: string): Quantity | null {
  const time = /目标\s*(\d{1,3}(?::\d{1,2}){0,2})/.exec(text)?.[1]
  const race = PLAN_RACES.find(({ project }) => text.includes(project))
  if (!time || !race) return null
  // For races longer than 5 km, a time such as 3:05 means hours and minutes. 45:30 never does.
  const isHours = race.km > 5 && /^\d:\d+$/.test(time)
  const secondsPerKm = parseDurationSeconds(isHours ? `${time}:00` : time) / race.km
  // The figure was something else, such as the kilometres in 全程马拉松 目标 60 公里/周.
  return secondsPerKm < race.fastest ? null : pace(secondsPerKm)
}

// ---- The tiles ----

/** Separates a figure from its unit. Any other text stays whole. */
function asQuantity(text: string): Quantity {
  if (/^\d+:\d\d\s*\/公里$/.test(text)) return paceFromText(text)!
  const [, value, unit] = /^([\d.:'"–-]+)\s*(\D*)$/.exec(text) ?? []
  return value ? { value, unit: unit ?? '' } : { value: text, unit: '' }
}

export function factTiles(facts: readonly ProfileFact[]): FactTile[] {
  return facts.map(({ label, value }): FactTile => {
    const text = inPlainWords(value)
    const { main, note } = splitNote(text)
    const isAnchor = label.startsWith(ANCHOR)
    const shown = isAnchor && /^0\s*[节次]/.test(main) ? '最近没练过' : main
    const series = readSeries(main)
    return {
      key: label,
      label: label.replace(`${ANCHOR} · `, '近 4 周 · '),
      main: shown,
      quantity: asQuantity(shown),
      note: !isAnchor && KEEPS_NOTE.test(label) ? note : '',
      series,
      bests: label.includes('最好成绩') ? groupBests(main) : null,
      goalPace: goalPaceIn(text),
      isAnchor,
    }
  })
}

// ---- The few that are shown with the progress ----

const MAX_BASIS_FACTS = 4
const LONGEST_BASIS = 24

export function basisTiles(tiles: readonly FactTile[], knowledgeCount: number | null) {
  const short = tiles
    .filter(
      ({ isAnchor, bests, series, main }) => !isAnchor && !bests && !series && main.length <= LONGEST_BASIS,
    )
    .slice(0, MAX_BASIS_FACTS)
    .map(({ key, label, goalPace, quantity }) => ({ key, label, ...(goalPace ?? quantity) }))
  return knowledgeCount
    ? [...short, { key: 'knowledge', label: '训练学资料', value: String(knowledgeCount), unit: '条' }]
    : short
}
