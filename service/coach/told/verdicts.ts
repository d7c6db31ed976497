/*
 * Answers in short Chinese sentences whether an athlete's weight, threshold, easy pace, night or
 * training load is as it should be. The tellers take a Glance, read its figures, compare them with
 * fixed bounds or the athlete's usual range, and return the verdict first and advice or grounds
 * after it. They return null where a needed figure is missing or the case doesn't apply. The
 * wording of the question often picks between two ways of saying the same verdict. Open injuries
 * are looked at before sleep or load, since they can overrule both.
 */
import { parseClockTime } from '../../../src/training/ability/estimate.ts'
import { profileFormOf } from '../../../src/profile/form.ts'
import { easyPaces, worth } from '../../figures/ability.ts'
import { bodySituations, buildFigures, openInjuries } from '../../figures/body.ts'
import type { Glance } from '../../figures/glance.ts'
import { dailyLoads, loadFigures, usualEasyPace } from '../../figures/weeks.ts'
import { dayText, paceText } from '../../figures/words.ts'
import { profileOf } from '../../profile/athlete-profile.ts'
import { shiftDateKey } from '../../../src/lib/time.ts'
import { siteOf } from './hopes.ts'
import { latestNight, nightTold } from './nights.ts'
import type { Tellers } from './tellers.ts'

/** What a weight, a threshold, a night or a load comes to: whether it is much, whether it is right, what follows from it */

// ---- Weight ----

/** Kilograms for each square metre, and what somebody is called up to there */
const BUILDS: [upTo: number, light: string, heavy: string, more: string][] = [
  [18.5, '偏瘦了', '不胖，还偏瘦', '别再减了，吃饱、睡够，跑起来才有劲。'],
  [24, '不瘦，正常', '不胖，正常', '照常吃就好，跑步的人别盯着秤。'],
  [28, '不瘦', '比正常高一点', '慢跑跑稳，少喝甜的，不用饿着。'],
  [Infinity, '不瘦', '偏重一点', '先跑走结合，给膝盖和肌腱多一点时间。'],
]
/**
 * The same bounds as the second row of BUILDS. Change both together, or the range told here
 * contradicts the verdict given there.
 */
const NORMAL = [18.5, 24] as const

/**
 * Height is in centimetres, hence the division by 100 before squaring. A missing or zero height or
 * weight gives null, so nobody divides by zero.
 */
const buildOf = (glance: Glance) => {
  const { height, weight } = buildFigures(glance) as { height?: number; weight?: number }
  return height && weight ? { height, weight, index: weight / (height / 100) ** 2 } : null
}

/** 胖吗, 会不会太瘦 */
export function weightJudged(glance: Glance): string[] | null {
  const build = buildOf(glance)
  if (!build) return null
  const { height, weight, index } = build
  // The comparison is strict, so an index of exactly 18.5 is already normal. The Infinity row
  // catches whatever is left, which is why the find can't come back empty.
  const [, light, heavy, more] = BUILDS.find(([upTo]) => index < upTo)!
  const verdict = /[瘦轻]/.test(glance.question) ? light : heavy
  return [`${verdict}：${height}厘米、${weight}公斤，BMI${index.toFixed(1)}。`, more]
}

/** 身高 160 体重 60 跑步合适吗 */
function buildTold({ question }: Glance): string[] | null {
  const [, height] = /(?<!\d)(1[4-9]\d)(?!\d)/.exec(question) ?? []
  // An amount from 30 to 139 counts as the weight, unless 岁 follows directly and makes it an age.
  const [, amount, unit] =
    /(?<!\d)([3-9]\d|1[0-3]\d)(?!\d|岁)\s*(斤|公斤|kg)?/i.exec(question.replace(height ?? '', '')) ?? []
  if (!height || !amount) return null
  // A 斤 is half a kilogram; without a unit the amount is kilograms. At 160 cm, 120斤 becomes 60 kg,
  // and 60 / 2.56 gives 23.4.
  const index = Number(amount) / (unit === '斤' ? 2 : 1) / (Number(height) / 100) ** 2
  const [, light, heavy] = BUILDS.find(([upTo]) => index < upTo)!
  // The advice leans on the row order of BUILDS: under 18.5 eat first, under 28 run and walk by
  // turns, from 28 on walk first.
  const isSlim = index < BUILDS[0]![0]
  return [
    `${isSlim ? '能跑，先吃饱' : '合适'}，BMI${index.toFixed(1)}，${/瘦|轻/.test(question) ? light : heavy}。`,
    isSlim
      ? '别为了瘦去跑，跑完那顿多吃半碗饭；月经不准就先去看医生。'
      : index < BUILDS[2]![0]
        ? '从走跑交替开始，一周三次，每次 25 分钟。'
        : '先快走四周，再加一小段一小段的慢跑，给膝盖一点时间。',
  ]
}

function weightRange(glance: Glance): string[] | null {
  const build = buildOf(glance)
  if (!build) return null
  // The index formula turned round: at 160 cm, 18.5 × 2.56 and 24 × 2.56 round to 47 and 61 kg.
  const [least, most] = NORMAL.map((index) => Math.round(index * (build.height / 100) ** 2))
  return [
    `${least}到${most}公斤都正常，你现在${build.weight}公斤。`,
    '跑得最快的体重，是吃饱、睡够、练得动的那个。',
  ]
}

/** Whoever is slim has none to lose. */
const weightLess = (glance: Glance): string[] | null =>
  bodySituations.slim(glance)
    ? ['不用减，你本来就不重，再瘦先掉的是力气。', '想快，靠吃饱、睡够、练稳。']
    : null

// ---- Threshold ----

/** Seconds for each kilometre that are no difference */
const SAME = 5

/** 是不是虚高: beside what the best run of late is worth */
function thresholdSure(glance: Glance): string[] | null {
  const { lactateThresholdPace } = profileFormOf(profileOf(glance.world, glance.userId), glance.today)
  const told = parseClockTime(lactateThresholdPace)
  // Only the first m:ss in the threshold text is read; without one, the empty string leads to the
  // null below.
  const reckoned = parseClockTime(/\d+:\d\d/.exec(worth(glance)?.danielsTrainingPaces.threshold ?? '')?.[0])
  if (!told || !reckoned) return null
  // More seconds mean a slower pace, so a positive difference says the stored threshold is too
  // fast. With 4:30 stored and 4:50 reckoned it is 20, told as 20 seconds slower.
  const more = reckoned - told
  const beside = `按最近最好的成绩推是${paceText(reckoned)}`
  if (Math.abs(more) <= SAME) return [`准的，${beside}，差不多。`]
  return [
    more > 0 ? `有点高了，${beside}，慢${more}秒。` : `不高，还保守了：${beside}，快${-more}秒。`,
    '[做：在「训练档案」里改上]，训练配速就跟着变。',
  ]
}

/** 慢跑是不是太快了 */
function easyJudged(glance: Glance): string[] | null {
  const [range, usual] = [easyPaces(glance), usualEasyPace(glance)]
  if (!range || !usual) return null
  const between = `你的轻松跑在${paceText(range[0]).replace('/公里', '')}到${paceText(range[1])}`
  // The first end of the range is the fast one. If it is 330 seconds, 325 still passes and 324 is
  // too fast.
  if (usual < range[0] - SAME)
    return [`快了点，平时${paceText(usual)}，${between}。`, '[做：喘到说不了整句，就慢下来]。']
  return [`不快也不慢，平时${paceText(usual)}，${between}。`]
}

// ---- Nights ----

/** 够吗, of the last night that is known */
const nightJudged = (glance: Glance): string[] | null =>
  latestNight(glance, 'sleep') ? nightTold({ ...glance, question: '昨晚睡得够吗' }) : null

const CAUSES: Record<string, string> = {
  'resting-heart-rate': '多半是没睡够、喝了酒、练狠了，或者快感冒了。',
  hrv: '多半是没睡够、喝了酒、练狠了，或者快感冒了。',
}

/** 为什么这么高: first whether it is */
function nightWhy(glance: Glance): string[] | null {
  const key = /HRV|变异/i.test(glance.question) ? 'hrv' : 'resting-heart-rate'
  const night = latestNight(glance, key)
  if (!night?.low || !night.high) return null
  const [isLow, isHigh] = [night.value < night.low, night.value > night.high]
  // The value's date is moved back a day, so a value dated the 10th is told as the night of the
  // 9th.
  const when = `${dayText(shiftDateKey(night.date, -1), glance.today)}那晚${Math.round(night.value)}`
  const usual = `你平常在${Math.round(night.low)}到${Math.round(night.high)}之间`
  // The bad direction differs: a low HRV is worse, but a high resting heart rate.
  const isWorse = key === 'hrv' ? isLow : isHigh
  if (isWorse) return [CAUSES[key]!, `${when}，${usual}；连着三天这样，就只慢跑。`]
  if (/恢复/.test(glance.question)) return [`恢复得正常，${when}，${usual}。`]
  const asked = /低|掉/.test(glance.question) ? '低' : '高'
  return [`其实不${asked}，${when}，${usual}。`]
}

/** Hours after which a hard session goes as planned */
const ENOUGH = 6

/** 今天还能上强度吗 after a night */
function nightThenHard(glance: Glance): string[] | null {
  const [hurt] = openInjuries(glance)
  // A stop outranks everything else, even a good night. The assertion needs an open injury to
  // exist whenever this holds.
  if (bodySituations.stopped(glance)) return [`今天不跑，${siteOf(hurt!)}还在停练，跟睡得好不好没关系。`]
  if (hurt) return [`强度先别上，${siteOf(hurt)}没好；睡够了也只慢跑。`]
  const night = latestNight(glance, 'sleep')
  if (!night) return null
  return night.value >= ENOUGH
    ? ['能，睡得够，照课表来。', '热身完腿还沉，就换成慢跑。']
    : ['先别，昨晚睡得少，今天只慢跑。', '强度往后挪一天，什么都不会丢。']
}

// ---- Load ----

/** 比上周呢: the ratio as it stood seven days ago */
function loadBeside(glance: Glance): string[] | null {
  const known = dailyLoads(glance).filter(({ loadRatio }) => loadRatio)
  const now = Number(loadFigures(glance).ratio)
  // Takes the latest ratio at least seven days old, which needs the loads in ascending order of
  // date. If the day a week ago has no ratio, an earlier one stands in.
  const before = known.filter(({ date }) => date <= shiftDateKey(glance.today, -7)).at(-1)?.loadRatio
  if (!now || !before) return null
  const more = now - before
  const level = Math.abs(more) < 0.05 ? '差不多' : more > 0 ? '高了一点' : '低了一点'
  return [
    `${level}：现在负荷比${now.toFixed(2)}，一周前${before.toFixed(2)}。`,
    '0.8 到 1.3 之间来回走都正常。',
  ]
}

/** 是不是练多了 */
function loadJudged(glance: Glance): string[] | null {
  const ratio = Number(loadFigures(glance).ratio)
  if (!ratio) return null
  // Only the part after the last space decides the wording, so 低 or 少 earlier in the question
  // doesn't count.
  const isLow = /[低少]/.test(glance.question.split(' ').at(-1)!)
  // Both bounds belong to the normal range: 0.8 and 1.3 themselves are neither low nor high.
  const level =
    ratio > 1.3
      ? '高了'
      : ratio < 0.8
        ? isLow
          ? '低了点，比平时轻'
          : '不高，比平时还轻'
        : `不${isLow ? '低' : '高'}，在你习惯的范围里`
  return [`${level}，负荷比${ratio.toFixed(2)}。`, '0.8 到 1.3 之间都算稳。']
}

function loadRest(glance: Glance): string[] | null {
  const [hurt] = openInjuries(glance)
  if (bodySituations.stopped(glance)) return [`要歇，${siteOf(hurt!)}还在停练，这几天都不跑。`]
  const ratio = Number(loadFigures(glance).ratio)
  if (!ratio) return null
  // Comes before the milder injury answer below, so a ratio of 1.4 calls for rest even with an
  // injury that allows running.
  if (ratio > 1.3) return ['要，先歇一天，接着三天只慢跑。', `负荷比${ratio.toFixed(2)}，过了 1.3。`]
  return hurt
    ? [`负荷上不用歇，要看${siteOf(hurt)}：早上走几步，疼就歇，不疼就慢跑一半。`]
    : [`不用歇，负荷比${ratio.toFixed(2)}，照课表来。`, '早上起来腿沉，就换成慢跑。']
}

export const verdictTellers: Tellers = {
  'weight-judged': weightJudged,
  'build-told': buildTold,
  'weight-range': weightRange,
  'weight-less': weightLess,
  'threshold-sure': thresholdSure,
  'easy-judged': easyJudged,
  'night-judged': nightJudged,
  'night-why': nightWhy,
  'night-then-hard': nightThenHard,
  'load-judged': loadJudged,
  'load-beside': loadBeside,
  'load-rest': loadRest,
}
