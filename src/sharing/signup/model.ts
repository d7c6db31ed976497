import type { TeamSignup } from '@/lib/api/team-discussion'
import { trimmedText } from '@/lib/checks'
import {
  DEFAULT_TIME_ZONE,
  momentMillis,
  monthDayLabel,
  toDateKey,
  todayKey,
  weekdayIndex,
  zonedTimeOfDay,
  type DateKey,
} from '@/lib/time'
import { weekdayName } from '@/training/format'
import { chineseNumber, type PosterStyle } from '../poster/words'

/** What the posters of a sign-up show */

interface Step {
  label: string
  text: string
}

export interface SignupPosterModel {
  team: string
  title: string
  date: {
    year: number
    month: number
    day: number
    /** 3.07 */
    short: string
    /** 周六; 周六 上午 if the title has only that in place of a time */
    weekday: string
    time: string
    /** Only set if the date comes from the title, which gives the time in China */
    zone?: string
  } | null
  place: string
  groups: { name: string; pace: string }[]
  /** 12月25日 20:00 */
  deadline: string
  going: number
  /** People outside the team can join, too. */
  joinable: boolean
  link: string
  tags: string[]
  steps: Step[]
  total: string
  note: string
  /** The poster's QR code leads to the shared session, not to its sign-up. */
  prescriptionOnly?: boolean
}

/** What a sign-up and the draft of one have in common */
export interface SignupCard extends Partial<Omit<TeamSignup, 'paceGroups'>> {
  title: string
  paceGroups?: readonly { name: string; pace?: string | null }[]
}

// ---- The day ----

const DAY_IN_TITLE =
  /^(\d{1,2})月(\d{1,2})日\s*周([一二三四五六日])(?:\s*(上午|下午|晚上|\d{1,2}:\d\d))?(?:\s+|$)/
const HALF_A_YEAR_DAYS = 183

interface TitleDate {
  day: DateKey
  /** 上午, 7:30, or empty */
  part: string
  rest: string
}

const isoDay = (year: number, month: string, day: string) =>
  `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`
const daysApart = (one: DateKey, other: DateKey) => Math.abs(Date.parse(one) - Date.parse(other)) / 86_400_000

/** Reads the day with which a title may begin. Null unless it is within half a year and its weekday is right. */
export function dateInTitle(title: string, today = todayKey()): TitleDate | null {
  const text = title.trim()
  const [whole, month, day, weekday, part = ''] = DAY_IN_TITLE.exec(text) ?? []
  if (!whole) return null
  const thisYear = Number(today.slice(0, 4))
  const [nearest] = [-1, 0, 1]
    .map((years) => isoDay(thisYear + years, month!, day!))
    .filter((key) => !Number.isNaN(Date.parse(key)) && new Date(key).toISOString().startsWith(key))
    .filter(
      (key) => '一二三四五六日'[weekdayIndex(key)] === weekday && daysApart(key, today) < HALF_A_YEAR_DAYS,
    )
    .sort((one, other) => daysApart(one, today) - daysApart(other, today))
  return nearest ? { day: nearest, part, rest: text.slice(whole.length).trim() } : null
}

function dateOf(startAt: string | null | undefined, inTitle: TitleDate | null): SignupPosterModel['date'] {
  const hasStart = Number.isFinite(momentMillis(startAt))
  const key = hasStart ? toDateKey(startAt!) : inTitle?.day
  if (!key) return null
  const [year, month, day] = key.split('-').map(Number) as [number, number, number]
  const part = hasStart ? zonedTimeOfDay(startAt!).slice(0, 5) : inTitle!.part
  const isTime = part.includes(':')
  return {
    year,
    month,
    day,
    short: `${month}.${String(day).padStart(2, '0')}`,
    weekday: [weekdayName(key), !isTime && part].filter(Boolean).join(' '),
    time: isTime ? part.padStart(5, '0') : '',
    ...(!hasStart && { zone: DEFAULT_TIME_ZONE }),
  }
}

/** 12月25日 20:00 */
export function momentText(moment: string | null | undefined): string {
  if (!Number.isFinite(momentMillis(moment))) return ''
  return `${monthDayLabel(toDateKey(moment!))} ${zonedTimeOfDay(moment!).slice(0, 5)}`
}

export function buildSignupPosterModel(
  card: SignupCard,
  { team, link, joinable }: Pick<SignupPosterModel, 'team' | 'link' | 'joinable'>,
  today = todayKey(),
): SignupPosterModel {
  const inTitle = dateInTitle(card.title, today)
  return {
    team,
    title: inTitle?.rest || card.title,
    date: dateOf(card.startAt, inTitle),
    place: trimmedText(card.place),
    groups: (card.paceGroups ?? []).map(({ name, pace }) => ({ name, pace: trimmedText(pace) })),
    deadline: momentText(card.deadline),
    going: card.goingCount ?? card.going?.length ?? 0,
    joinable,
    link,
    tags: [card.activity, card.format].map(trimmedText).filter(Boolean),
    steps: (card.steps ?? [])
      .map(({ label, text }) => ({ label: trimmedText(label), text: trimmedText(text) }))
      .filter(({ text }) => text),
    total: trimmedText(card.total),
    note: trimmedText(card.note),
  }
}

// ---- What is trained, as far as a poster has room for it ----

export interface PosterPlan {
  before: string[]
  main: string[]
  after: string[]
  total: string
}

const MAX_MAIN_STEPS = 2
const MAX_OTHER_STEPS = 3
const REPEATS = /\d\s*[×xX]\s*\d/

const isMain = ({ label, text }: Step) => (label ? label === '主课' : REPEATS.test(text))
const mainText = ({ label, text }: Step) => (label && label !== '主课' ? `${label} ${text}` : text)
const stepText = ({ label, text }: Step) => (label ? `${label} ${text}` : text)

export function posterPlanOf({ steps, total }: Pick<SignupPosterModel, 'steps' | 'total'>): PosterPlan {
  const first = steps.findIndex(isMain)
  const isAllMain = first < 0 && steps.length <= MAX_MAIN_STEPS
  const main = isAllMain ? steps : steps.filter(isMain)
  const others = isAllMain ? [] : steps.filter((step) => !isMain(step))
  const isBefore = (step: Step) => first < 0 || steps.indexOf(step) < first
  const before = others.filter(isBefore).slice(0, MAX_OTHER_STEPS)
  const after = others.filter((step) => !isBefore(step)).slice(0, MAX_OTHER_STEPS - before.length)
  const shown = Math.min(main.length, MAX_MAIN_STEPS) + before.length + after.length
  const more = steps.length - shown
  return {
    before: before.map(stepText),
    main: main.slice(0, MAX_MAIN_STEPS).map(mainText),
    after: [...after.map(stepText), ...(more ? [`还有 ${more} 段`] : [])],
    total,
  }
}
export const isPlanEmpty = ({ before, main, total }: PosterPlan) => !before.length && !main.length && !total

// ---- Words ----

/** 快组（4'08） */
export const groupText = ({ name, pace }: { name: string; pace: string }) =>
  pace && !name.includes(pace) ? `${name}（${pace}）` : name

export interface SignupWords {
  plan: PosterPlan
  /** There is much text, so some styles have a smaller title and date. */
  isDense: boolean
  /** There is no plan, group or note, so the title, time and place fill the poster. */
  isBare: boolean
  /** The factor by which the letters are larger; 1 unless there is little text */
  size: number
  titleSize: number
  scanTitle: string
  scanHint: string
  /** 周六 07:00 */
  moment: string
  groups: string
  /** 已报 14 人 · 12月25日 20:00 截止; 训练处方 if the QR code leads to the session */
  foot: string
  /** 三月七日; 一起跑 if no day is known */
  dayInCharacters: string
}

const MAX_COUNTED_STEPS = 4
const DENSE_FROM = 3

/** About how many lines the plan, groups and note take */
const linesOf = ({ before, main, after, total }: PosterPlan, { groups, note }: SignupPosterModel) =>
  [before.length, ...main, after.length || total, groups.length, note].filter(Boolean).length
const SIZES = [1.5, 1.5, 1.35, 1.2] as const
/** Up to this many lines are large even if `isDense`. */
const FEW_LINES = 2
/** An enlarged title still has to fit on one line. */
const titleSizeOf = ({ length }: string, isBare: boolean) => {
  if (length <= 4 && isBare) return 2.05
  return length <= 6 ? 1.45 : length <= 9 ? 1.15 : 1
}

export function signupWordsOf(model: SignupPosterModel): SignupWords {
  const { steps, total, note, prescriptionOnly, joinable, date, going, deadline, groups } = model
  const plan = posterPlanOf(model)
  const lines = linesOf(plan, model)
  const weight = Math.min(steps.length, MAX_COUNTED_STEPS) + (total ? 1 : 0) + (note ? 2 : 0)
  const hint = joinable ? '非队员可直接入队' : '队友可直接报名'
  const isDense = weight >= DENSE_FROM
  const size = isDense && lines > FEW_LINES ? 1 : (SIZES[lines] ?? 1)
  return {
    plan,
    isDense,
    isBare: lines === 0,
    size,
    titleSize: size > 1 ? titleSizeOf(model.title, lines === 0) : 1,
    scanTitle: prescriptionOnly ? '扫码看计划' : '扫码报名',
    scanHint: prescriptionOnly ? '按有效期与权限查看' : hint,
    moment: date ? [date.weekday, date.time].filter(Boolean).join(' ') : '',
    groups: groups.map(groupText).join(' · '),
    foot: prescriptionOnly
      ? '训练处方'
      : [`已报 ${going} 人`, deadline && `${deadline} 截止`].filter(Boolean).join(' · '),
    dayInCharacters: date ? `${chineseNumber(date.month)}月${chineseNumber(date.day)}日` : '一起跑',
  }
}

export interface SignupPosterProps {
  model: SignupPosterModel
  words: SignupWords
}

// ---- Style and file ----

/** The style that looks like a leaf of a calendar needs a day. */
export const posterStyleFor = (style: PosterStyle, { date }: SignupPosterModel): PosterStyle =>
  style === 'calendar' && !date ? 'cover' : style

const LONGEST_NAME = 40
export const signupPosterFileName = ({ title }: SignupPosterModel): string =>
  `${
    title
      .replaceAll(/[\s\\/:*?"<>|]+/g, ' ')
      .trim()
      .slice(0, LONGEST_NAME) || '活动'
  }.png`
