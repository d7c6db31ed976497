/*
 * A request becomes three plans, each with its own projection, figures and texts, plus the key of
 * the one to recommend. `planTaper` first projects the unchanged training, because its final form
 * decides the recommendation. Rows of constants supply the cut and the limits of its length;
 * `plansFor` fits them to the horizon, and `projectTrainingLoad` applies them. Whether there is a
 * race decides the set of plans, the end of the period at which the load changes, and the wording.
 */
import { clamp } from '@/lib/checks'
import { formatSignedDelta } from '../frame/format'
import { projectTrainingLoad, type LoadChange, type LoadPoint, type ProjectionInput } from './load-projection'

/**
 * Three plans for the coming days: tapers before a race; otherwise less, the same or more training, but never more with
 * an injury
 */

export interface TaperRequest extends ProjectionInput {
  /** The last of the coming days: 比赛日 12月3日, 21 天后 */
  raceLabel: string
  hasRaceDate: boolean
  /**
   * Only `active: true` counts as an injury; null or a missing flag means none.
   */
  injury: { active?: boolean } | null
  eventSpectrum: string | null
}

export type TaperTone = 'good' | 'warn' | 'info'

/**
 * Being a `LoadChange` as well, a plan can be handed to `projectTrainingLoad` as it is.
 */
interface LoadPlan extends LoadChange {
  /**
   * Unique within the three plans offered, but shared between sets: `steady` exists on the track
   * and elsewhere.
   */
  key: string
  name: string
  tag: string
  /**
   * Closes the summary, which adds the full stop itself.
   */
  blurb: string
}

interface TaperTexts {
  cardSubtext: string
  summary: string
  primaryLabel: string
  coachPrompt: string
  secondaryLabel: string
  secondaryPrompt: string
}

export interface TaperOption extends Omit<LoadPlan, 'blurb'>, TaperTexts {
  points: LoadPoint[]
  endCtl: number
  endAtl: number
  endTsb: number
  /** Fitness at the end in per cent of today's, from 50 to 125 */
  fitnessKeepPct: number
  /**
   * The load that the full cut leaves, in per cent of the usual: 55 for a cut of 45, 112 for a cut
   * of −12.
   */
  loadRatioPct: number
  feelLabel: string
  tone: TaperTone
}

export interface TaperPlan {
  /** The projection without any change */
  keep: LoadPoint[]
  keepEndTsb: number
  options: TaperOption[]
  recommendedKey: string
}

/**
 * The order matters: too tired and too fresh are ruled out before fitness is considered. The form
 * is compared unrounded, so −0.3 still counts as tired, while exactly 25 is not yet too fresh.
 */
export function freshnessLabel(tsb: number, fitnessKeepPct: number): { label: string; tone: TaperTone } {
  if (tsb < 0) return { label: '仍带疲劳 · 减量少', tone: 'warn' }
  if (tsb > 25) return { label: '极度轻快 · 防发空', tone: 'warn' }
  if (tsb >= 10 && fitnessKeepPct >= 93) return { label: '腿感轻快 · 宜冲成绩', tone: 'good' }
  return { label: '腿感偏稳 · 底子足', tone: 'info' }
}

// ---- The three plans ----

type Row = [key: string, name: string, tag: string, cut: number, least: number, most: number, blurb: string]

const SHORT_TRACK: readonly Row[] = [
  ['steady', '短周期轻减激活', '赛季连赛首选', 35, 3, 5, '减跑量，留短距赛速激活'],
  ['standard', '标准减量蓄力', '重要单场首选', 50, 4, 7, '停大组抗酸，留短组高配速唤醒'],
  ['aggressive', '保守防拉伤', '后群发紧时选', 65, 4, 7, '改放松大步跑与热身，安全参赛'],
]

const tapers = (isInjured: boolean): Row[] => [
  ['steady', '稳健保体能', '怕掉状态时选', 30, 4, 10, '温和收量，留一次短节奏唤醒'],
  ['standard', '标准养新鲜', '常规首选', 45, 5, 14, '阶梯减量约半，保持轻快感'],
  [
    'aggressive',
    '彻底排疲劳',
    isInjured ? '伤病恢复推荐' : '近期腿沉时选',
    60,
    6,
    14,
    '大幅清疲劳，适合腿沉或加量后',
  ],
]

/**
 * The sign of the cut also selects the texts, so the injured runner's `build` row, with 15 instead
 * of −12, is worded as a reduction. Some blurbs repeat the percentage and must change together
 * with the cut.
 */
const adjustments = (isInjured: boolean): Row[] => [
  [
    'recovery',
    '插一周恢复周',
    isInjured ? '伤病恢复首选' : '有点累时选',
    35,
    4,
    7,
    '下周负荷降至 65%，清疲劳后再练',
  ],
  [
    'maintain',
    '维持当前节奏',
    isInjured ? '无痛时按原量' : '常规首选',
    0,
    7,
    14,
    '延续近 4 周节奏，稳步攒有氧',
  ],
  isInjured
    ? ['build', '轻量维持观察', '恢复期降负荷', 15, 7, 14, '两周降负荷 15%，低强度试跑观察']
    : ['build', '小幅上量推进', '余量充足时选', -12, 7, 14, '两周升负荷 12%，稳步推进体能'],
]

const TRACK_EVENTS: readonly (string | null)[] = ['track_sprint', 'track_middle']
const SHORT_HORIZON = 14

function plansFor(request: TaperRequest, isInjured: boolean): LoadPlan[] {
  const { hasRaceDate, eventSpectrum, horizonDays } = request
  // An injury or a horizon of more than 14 days leads to the general tapers, even for a track
  // event.
  const isShortTrack = !isInjured && TRACK_EVENTS.includes(eventSpectrum) && horizonDays <= SHORT_HORIZON
  const rows = !hasRaceDate ? adjustments(isInjured) : isShortTrack ? SHORT_TRACK : tapers(isInjured)
  // The length follows the horizon within the row's limits: 20 days with limits of 5 and 14 gives
  // 14. With 2 days left and a minimum of 4, it exceeds the horizon, and the projection then
  // begins with the cut already at its full size.
  return rows.map(([key, name, tag, cutPercent, least, most, blurb]) => ({
    key,
    name,
    tag,
    cutPercent,
    startDays: clamp(horizonDays, least, most),
    window: hasRaceDate ? 'tail' : 'head',
    blurb,
  }))
}

// ---- Texts ----

interface PlanFigures extends LoadPlan {
  tsb: string
  fitnessKeepPct: number
  loadRatioPct: number
  /**
   * Whether the form ends higher than today's, in whole points
   */
  isFresher: boolean
}

const ASK_ABOUT_IT = '问 Orv教练这个方案'

function taperTexts(figures: PlanFigures, { raceLabel }: TaperRequest): TaperTexts {
  const { name, blurb, cutPercent, startDays, tsb, fitnessKeepPct, loadRatioPct } = figures
  const window = `赛前最后 ${startDays} 天`
  return {
    cardSubtext: `最后 ${startDays} 天减 ${cutPercent}% · 状态 ${tsb}`,
    summary: `${window}负荷降至 ${loadRatioPct}%，${raceLabel}状态 ${tsb}（体能留存 ${fitnessKeepPct}%），${blurb}。`,
    primaryLabel: `按「${name}」调赛前课表`,
    coachPrompt: `按「${name}」（${window}减 ${cutPercent}%，预计${raceLabel}状态 ${tsb}），帮我将赛前课表落到每天并标明保留与减量课。`,
    secondaryLabel: ASK_ABOUT_IT,
    secondaryPrompt: `结合状态预测图，选「${name}」时，${window}如何排最后一次强度课？`,
  }
}

/**
 * Speaks of the whole horizon rather than of `startDays`, since nothing changes after a number of
 * days.
 */
function steadyTexts({ name, blurb, tsb, fitnessKeepPct }: PlanFigures, request: TaperRequest): TaperTexts {
  const { raceLabel, horizonDays } = request
  return {
    cardSubtext: `按现有周节奏 · 状态 ${tsb}`,
    summary: `未来 ${horizonDays} 天延续近 4 周节奏，${raceLabel}状态 ${tsb}（体能约 ${fitnessKeepPct}%），${blurb}。`,
    primaryLabel: `按「${name}」排课表`,
    coachPrompt: `按近期走势（${horizonDays} 天后状态 ${tsb}），我想「${name}」，请排未来两周每日课表重点。`,
    secondaryLabel: '问 Orv教练适合上量吗',
    secondaryPrompt: `结合走势图，选「${name}」后两周有无余量微调跑量或加一次阈值刺激？`,
  }
}

/**
 * The cut is negative here and is negated for display: −12 reads as 12% more.
 */
function raiseTexts(figures: PlanFigures, { raceLabel }: TaperRequest): TaperTexts {
  const { name, blurb, cutPercent, startDays, tsb, fitnessKeepPct } = figures
  const fitness = `体能${fitnessKeepPct > 100 ? '升至' : '为'} ${fitnessKeepPct}%`
  return {
    cardSubtext: `前 ${startDays} 天加 ${-cutPercent}% · 状态 ${tsb}`,
    summary: `前 ${startDays} 天负荷升 ${-cutPercent}%，${raceLabel}状态 ${tsb}（${fitness}），${blurb}。`,
    primaryLabel: `按「${name}」小幅上量`,
    coachPrompt: `按当前体能与疲劳，我想「${name}」（前 ${startDays} 天负荷升 ${-cutPercent}%，预计状态 ${tsb}），请稳步排入未来两周日历。`,
    secondaryLabel: ASK_ABOUT_IT,
    secondaryPrompt: `按「${name}」负荷升 ${-cutPercent}% 时，重点加在有氧跑量还是质量课，需盯住哪些疲劳信号？`,
  }
}

function easeTexts(figures: PlanFigures, { raceLabel }: TaperRequest): TaperTexts {
  const { name, blurb, cutPercent, startDays, tsb, fitnessKeepPct, loadRatioPct, isFresher } = figures
  const form = `状态${isFresher ? '回升至' : '为'} ${tsb}`
  return {
    cardSubtext: `前 ${startDays} 天减 ${cutPercent}% · 状态 ${tsb}`,
    summary: `前 ${startDays} 天负荷降至 ${loadRatioPct}%，${raceLabel}${form}（体能留存 ${fitnessKeepPct}%），${blurb}。`,
    primaryLabel: `按「${name}」调下周课表`,
    coachPrompt: `我想下周先「${name}」（前 ${startDays} 天减量 ${cutPercent}%，预计状态 ${tsb}），请把下周课表降一档并留住手感。`,
    secondaryLabel: ASK_ABOUT_IT,
    secondaryPrompt: `下周按「${name}」将负荷降至 ${loadRatioPct}% 时，恢复周还能留一节短唤醒课吗？`,
  }
}

/**
 * A race is checked first, as its texts name the last days before it; the others describe the
 * first days from now. A cut of 0 must be caught before the sign is tested, or it would be worded
 * as a reduction of 0%.
 */
function textsOf(figures: PlanFigures, request: TaperRequest): TaperTexts {
  if (request.hasRaceDate) return taperTexts(figures, request)
  if (!figures.cutPercent) return steadyTexts(figures, request)
  return figures.cutPercent < 0 ? raiseTexts(figures, request) : easeTexts(figures, request)
}

// ---- The result ----

function recommended({ hasRaceDate }: TaperRequest, isInjured: boolean, keepEndTsb: number): string {
  // Without a race, an injury or a form that would end at −8 or lower calls for a recovery week.
  if (!hasRaceDate) return isInjured || keepEndTsb <= -8 ? 'recovery' : 'maintain'
  if (isInjured) return 'aggressive'
  // If normal training would leave the form at −4 or lower on race day, the gentlest taper is
  // passed over for the standard one.
  return keepEndTsb <= -4 ? 'standard' : 'steady'
}

export function planTaper(request: TaperRequest): TaperPlan {
  const isInjured = request.injury?.active === true
  const today = request.history.at(-1)
  const todayTsb = today ? today.ctl - today.atl : 0
  // The divisor for the share of fitness kept. At least 1, so a runner without history or with a
  // fitness of 0 causes no division by zero.
  const usual = Math.max(1, today?.ctl ?? 1)
  const keep = projectTrainingLoad(request)
  const keepEndTsb = keep.at(-1)?.tsb ?? todayTsb

  const options = plansFor(request, isInjured).map((plan): TaperOption => {
    const points = projectTrainingLoad(request, plan)
    const end = points.at(-1) ?? { ctl: usual, atl: today?.atl ?? 0, tsb: keepEndTsb }
    // Fitness falling from 60 to 48 gives 80. The limits keep extreme ratios, such as those from a
    // very low starting fitness, out of the texts.
    const fitnessKeepPct = clamp(Math.round((end.ctl / usual) * 100), 50, 125)
    const loadRatioPct = 100 - plan.cutPercent
    const tsb = formatSignedDelta(end.tsb)
    // Both sides are rounded, so a change from −15.2 to −14.9 is not announced as a recovery.
    const isFresher = Math.round(end.tsb) > Math.round(todayTsb)
    const { label: feelLabel, tone } = freshnessLabel(end.tsb, fitnessKeepPct)
    // The blurb is taken out because options don't carry it; its words live on in the summary.
    const { blurb: _, ...shown } = plan
    return {
      ...shown,
      ...textsOf({ ...plan, tsb, fitnessKeepPct, loadRatioPct, isFresher }, request),
      points,
      endCtl: end.ctl,
      endAtl: end.atl,
      endTsb: end.tsb,
      fitnessKeepPct,
      loadRatioPct,
      feelLabel,
      tone,
    }
  })
  return { keep, keepEndTsb, options, recommendedKey: recommended(request, isInjured, keepEndTsb) }
}
