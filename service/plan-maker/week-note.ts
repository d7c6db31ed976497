/*
 * Chooses one sentence for a week from its kilometres, its role in the plan and what earlier weeks
 * recorded. `weekNoteOf` tests the cases from the most special to the most ordinary, and the first
 * match wins, so the order of its checks is part of the logic. Several texts alternate between odd
 * and even week numbers, so that neighbouring weeks don't read the same.
 */
import { sumOf } from '../../src/lib/checks.ts'
import type { PlanFrame, PlannedSoFar, Week } from './frame.ts'
import type { PlanSession } from './records.ts'
import { kmText } from './texts.ts'

/** The coach's note on a week's kilometres. Every figure and claim in it must be true for this week. */

const isFast = ({ segments = [] }: PlanSession) => segments.some(({ zone }) => Number(zone?.[1]) > 2)
/**
 * Ids ending in -long or -test don't count, but one ending in -longRace does. Sessions without an
 * id don't either.
 */
const isSpecial = ({ designKeyId = '' }: PlanSession) => /-(?!long$|test$)\w+$/.test(designKeyId)

/** Larger increases are given in kilometres, because 20 % of a few kilometres sounds like a lot. */
const TELLING_PERCENT = 10

/** If the available days hold less than this share of a usual week, a note says so. */
export const SHORT_WEEK_SHARE = 0.85

function raceWeekNote(runKm: number, aimText: string) {
  const forRace = `力气都留给${/^\d/.test(aimText) ? ' ' : ''}${aimText}。`
  return runKm
    ? `赛前一共只跑 ${kmText(runKm)}，保持腿感就够，${forRace}`
    : `赛前不再跑步，走走路、睡够觉，${forRace}`
}

/**
 * The index is the number of tenths. From 10 on there is no entry, and the note says that the
 * usual amount is nearly reached: 23 of 40 km gives 六, 39 of 40 km gives none.
 */
const TENTHS = ['不到一', '一', '两', '三', '四', '五', '六', '七', '八', '九']

function afterPauseNote(runKm: number, { number }: Week, { first, runner }: PlanFrame) {
  const km = kmText(runKm)
  const { weeks, raceKm } = runner.pause!
  if (number === first && raceKm) return `刚比完赛，这周跑 ${km}，让腿先缓过来。`
  if (number === first) return `歇了 ${weeks} 周，心肺恢复得快，腿恢复得慢：这周跑 ${km}，还想多跑也先收着。`
  const tenths = TENTHS[Math.round((runKm / runner.weekKm) * 10)]
  const before = raceKm ? '比赛前' : '停之前'
  const share = tenths ? `是${before}的${tenths}成` : `差不多回到${before}的量`
  return number % 2
    ? `这周跑 ${km}，${share}；哪天腿酸就少跑一次，不用补。`
    : `这周跑 ${km}，${share}；气喘得过来，不等于腿跟得上，慢慢加。`
}

function afterInjuryNote(runKm: number, { number }: Week, site: string) {
  if (!runKm) return `${site}先养好，这周不跑，用骑行和力量把体能保住。`
  return number % 2
    ? `${site}还在恢复，这周跑 ${kmText(runKm)}，不到疼的程度；一疼就停，第二天再看。`
    : `这周跑 ${kmText(runKm)}，跑的时候和第二天早上，${site}都不疼，才往上加。`
}

function firstNote(runKm: number, { isAssumed, weekKm }: PlanFrame['runner']) {
  const km = kmText(runKm)
  if (isAssumed) return `还不知道你平时跑多少，这周跑 ${km}，宁可少一点；跑完觉得轻松，就对了。`
  return runKm < weekKm * SHORT_WEEK_SHARE
    ? `能练的这几天放得下 ${km}，比你平时每周 ${kmText(weekKm)}少，先把节奏稳下来。`
    : `从你平时每周 ${kmText(weekKm)}的量起步，这周 ${km}，先把节奏稳下来。`
}

export function weekNoteOf(
  week: Week,
  trained: readonly PlanSession[],
  hasRace: boolean,
  frame: PlanFrame,
  { lastKm, hasGrown }: PlannedSoFar,
): string {
  const runKm = sumOf(trained.map(({ distanceKm = 0 }) => distanceKm))
  const km = kmText(runKm)
  const { number, phase, dates, isLighter, isTest, backShare } = week
  if (hasRace) return raceWeekNote(runKm, frame.aimText)
  // A week with a share of 0 is meant to have no runs, so it goes on to the injury note.
  if (!runKm && backShare !== 0) return '这周剩下的几天不跑，下周从整周开始。'
  const { injury } = frame.runner
  if (backShare !== undefined)
    return injury ? afterInjuryNote(runKm, week, injury.site) : afterPauseNote(runKm, week, frame)
  if (phase === '减量') {
    return trained.some(isFast)
      ? `离比赛近了，跑量降到 ${km}，快的部分还在，腿会一天比一天轻。`
      : `离比赛近了，跑量降到 ${km}，只慢跑，腿会一天比一天轻。`
  }
  if (isTest) return `这周跑 ${km}，收着练，攒点力气测一次，看看这几周练出了多少。`
  if (isLighter) {
    return hasGrown
      ? `前面加上去的量，这周用 ${km}来消化，人就是在这样的周里变强的。`
      : `这周跑 ${km}，比平时少，让身体歇口气，下周接着练。`
  }
  if (dates.length < 7) {
    return `这周还剩 ${dates.length} 天，跑 ${km}，先把节奏找到，下周再按整周来。`
  }
  // `lastKm` is missing until a full week that isn't lighter has been recorded.
  if (lastKm === undefined)
    return frame.first > 1 ? `接着上一阶段往下练，这周跑 ${km}，节奏照旧。` : firstNote(runKm, frame.runner)
  // After a lighter week, this compares with the last full week before it.
  const moreKm = runKm - lastKm
  const percent = Math.round((moreKm / lastKm) * 100)
  if (percent <= 1) {
    return trained.some(isSpecial)
      ? `这周跑 ${km}，不加量，进步放在重点课上。`
      : `这周跑 ${km}，不加量，同样的路跑得更轻松就是进步。`
  }
  // From 40 to 44 km the text says 10%; from 40 to 45 km it gives the 5 km.
  const more = percent > TELLING_PERCENT ? kmText(moreKm) : `${percent}%`
  return number % 2
    ? `这周 ${km}，比计划里上一个正常周多 ${more}，多出来的几乎都是轻松跑。`
    : `跑量加到 ${km}，比计划里上一个正常周多 ${more}；要是累，先砍轻松跑，别砍睡觉。`
}
