/*
 * Answers what is asked about the runner's stored figures, his next race, its goal and his year so
 * far. The tellers work from the Glance, which carries the question, today, the user and what was
 * said before, and they choose a case by testing the wording of the question. Special wordings are
 * tested ahead of the plain answer, so the order of the returns decides what is told. The result
 * is the lines of the answer, or null where a teller has nothing to say to that question. The
 * table at the end files them by key, beside tellers from neighbouring modules.
 */
import { bestEffortDistanceLabel } from '../../../src/home/bests/efforts.ts'
import { sumOf } from '../../../src/lib/checks.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { profileFormOf } from '../../../src/profile/form.ts'
import { forecastOver, worth } from '../../figures/ability.ts'
import { runOf, type Glance } from '../../figures/glance.ts'
import { periodsIn } from '../../figures/periods.ts'
import { laterRaces, nextRace, timeLeft } from '../../figures/races.ts'
import { dayText, paceText } from '../../figures/words.ts'
import { bestEffortsOf } from '../../profile/best-efforts.ts'
import { dayOf, isRun, kilometresOf } from '../../runs/activity.ts'
import { profileOf } from '../../profile/athlete-profile.ts'
import { enoughTold, thresholdThenTold } from './able.ts'
import { nightTold, restingNamedTold, staminaTold } from './nights.ts'
import { highestOf } from './ranked.ts'
import { ownRecords, within } from './runs.ts'
import { shoesTold } from './shoes.ts'
import type { Tellers } from './tellers.ts'
import { weightJudged } from './verdicts.ts'

/** What stands about the runner himself: the profile, the next race and its goal */

// ---- The profile ----

type Form = ReturnType<typeof profileFormOf>
/**
 * An empty or missing pace passes through without the unit, so that the check for a missing value
 * still catches it.
 */
const pace = (text: string | null | undefined) => text && `${text}/公里`

/**
 * Several rows may match one question; the one whose match starts last wins, and on a tie the
 * earlier row. The patterns for heart rates keep out of each other's way: 阈值心率 fails the lookahead
 * of the pace row, and 阈 bars it from the highest heart rate. A bare 心率 falls to 最大心率 with a match
 * at position 0, so any fact named further on beats it. BMI needs both figures: 70 kg at 175 cm
 * gives 22.9, and a missing one counts as no value.
 */
const FACTS: [
  asked: RegExp,
  name: string,
  valueOf: (form: Form, glance: Glance) => unknown,
  unit: string,
  more?: string,
][] = [
  [
    /静息(心率)?|安静心率/,
    '静息心率',
    (form) => form.restingHeartRate,
    '',
    '早上醒来比它高出七八下，那天就跑轻一点。',
  ],
  [
    /阈值?心率|乳酸阈值?心率/,
    '阈值心率',
    (form) => form.lactateThresholdHeartRate,
    '',
    '想对一对：全力跑 30 分钟，后 20 分钟的平均心率就是它。',
  ],
  [
    /(乳酸)?阈值?(?!值?心率)(配速)?/,
    '阈值配速',
    (form) => pace(form.lactateThresholdPace),
    '',
    '全力的话，这个速度能撑一小时左右。',
  ],
  [
    /最[大高](的)?心[率跳]|^(?!.*(静息|安静|阈)).*心[率跳]/,
    '最大心率',
    (form) => form.maxHeartRate,
    '',
    '比赛冲刺时手表记到过更高的，就改成那个。',
  ],
  [
    /体重|多重|[几多]少?斤|公斤|瘦了|胖了|比.{0,6}[瘦胖]|[减轻]了|最[轻重]/,
    '体重',
    (form) => form.weightKg,
    '公斤',
  ],
  [
    /bmi|身体质量/i,
    'BMI',
    ({ weightKg, heightCm }) =>
      Number(weightKg) && Number(heightCm) && (Number(weightKg) / (Number(heightCm) / 100) ** 2).toFixed(1),
    '',
    '18.5 到 24 之间都算正常。',
  ],
  [/身高|多高/, '身高', (form) => form.heightCm, '厘米'],
  [/跑力|VDOT|摄氧|vo2/i, '跑力', (_, glance) => worth(glance)?.vdot, '', '它是按你最近最好的成绩折出来的。'],
]

/** 以前多少, 去年的阈值, 体重最低到过多少: the profile has only what holds now. */
const isOfPast = ({ question, today }: Glance) =>
  /以前|从前|原来|当初|当时|那会儿?|最[低轻重胖瘦]|最高到过/.test(question) ||
  periodsIn(question, today).some(({ to }) => to < today)

/** Beats that the highest of a race may stay below what the heart can do */
const CLOSE = 6
/**
 * 0 stands for no known heart rate and lets the caller skip its comparison.
 */
const highestEver = (glance: Glance): number =>
  highestOf(ownRecords(glance).activities.filter(isRun).map(runOf))?.heart ?? 0

/**
 * Finds the fact that is meant, reads its value from the profile form and then goes through the
 * special questions before the plain answer. Null means that no fact was named, or that the runs
 * have to answer.
 */
function profileTold(whole: Glance): string[] | null {
  // 比年初呢 after the weight
  const isNamed = FACTS.some(([asked]) => asked.test(whole.question))
  // A question that names no fact borrows the first name of the table that stands in what was said
  // before. After an answer about 体重, 比年初呢 becomes 体重比年初呢 and finds its row. A question with a
  // fact of its own borrows nothing.
  const [, before = ''] = (!isNamed && FACTS.find(([, name]) => whole.said?.includes(name))) || []
  const glance = { ...whole, question: `${before}${whole.question}` }
  // Of several the last one is what the question came to.
  const [found] = FACTS.filter(([asked]) => asked.test(glance.question)).sort(
    ([one], [other]) => glance.question.search(other) - glance.question.search(one),
  )
  // Without a row there is nothing to look up, and the destructuring below would throw.
  if (!found) return null
  const [, name, valueOf, unit, more] = found
  // 静息心率最近高了没 asks the nights, not the profile.
  if (name === '静息心率' && /最近|这周|这阵|这几天|今早|昨晚/.test(glance.question)) return nightTold(glance)
  // The value may be text or a number; empty text, 0 and null all count as not filled in further
  // down.
  const value = valueOf(profileFormOf(profileOf(glance.world, glance.userId), glance.today), glance)
  // 我这一年瘦了多少
  if (name === '体重' && value && /[瘦胖减轻重掉降涨]了|趋势|变化/.test(glance.question))
    return [
      `变了多少看不出来，档案里只有现在的${String(value)}${unit}。`,
      '称了新的，[做：在「训练档案」里改上]。',
    ]
  // 我体重正常吗
  const judged =
    name === '体重' && /正常|标准|[胖瘦重轻]吗|偏|超重/.test(glance.question) ? weightJudged(glance) : null
  if (judged) return judged
  if (name === '体重' && value && /称/.test(glance.question))
    return [`档案里是${String(value)}${unit}，哪天称的没有记。`, '称了新的，[做：在「训练档案」里改上]。']
  // 最大心率最高到过多少 stands in the runs.
  if (name === '最大心率' && /[到冲飙上]过|跑到/.test(glance.question)) return null
  // Only the threshold pace can be told for an earlier time. When thresholdThenTold finds nothing,
  // the question goes on to the answer that just the present value is kept.
  const asksChange = isOfPast(glance) || /[快慢]了|进步|提高|变化/.test(glance.question)
  const ofThen = name === '阈值配速' && asksChange ? thresholdThenTold(glance) : null
  if (ofThen) return ofThen
  // 最大心率是不是填高了, 准不准: beside the highest of the runs
  const highest =
    name === '最大心率' && Number(value) && /准|填|实测|怎么来|哪来|公式/.test(glance.question)
      ? highestEver(glance)
      : 0
  // With 190 in the profile, 191 or more in the runs means it was set too low, 185 to 190 is about
  // right, and 184 or less means it may be too high.
  if (highest)
    return [
      highest > Number(value)
        ? `填低了，记录里到过${highest}，档案里是${String(value)}。`
        : highest > Number(value) - CLOSE
          ? `差不多准，记录里最高到过${highest}，档案里是${String(value)}。`
          : `可能高了一点，记录里最高只到过${highest}，档案里是${String(value)}。`,
      '跑出来的最高值最准；没冲到底的话，低几下也正常。',
    ]
  const isChanged = name === '最大心率' && /[降低掉涨高]了|变/.test(glance.question)
  // Has to come before the plain answer, or today's value would be told as if it were the one of
  // that time.
  if (value && (isOfPast(glance) || isChanged))
    return [`以前的没有留下来，档案里只有现在的${name}，${String(value)}${unit}。`]
  if (!value) return [`你的${name}还没有记录。`, `[做：打开菜单里的「训练档案」填上]，我答你的时候就按它来。`]
  return [`你的${name}是${String(value)}${unit}。`, ...(more ? [more] : [])]
}

// ---- The next race ----

const NO_RACE = ['日历里还没有你的比赛。', '报了名告诉我日期和距离，我替你记上。']

/** 上海马拉松 is none of hers. */
const isOtherRace = (question: string, name: string) => {
  // The lookahead wants 马拉松, 半马 or 全马 right behind the two characters, so a city named for another
  // reason doesn't count. With 北京马拉松 next, a question about 上海马拉松 yields 上海 and is refused.
  const [city] =
    /[上北广杭厦无成武南重深西天苏长][海京州门锡都汉庆圳安津沙](?=马拉松|半马|全马)/.exec(question) ?? []
  return city !== undefined && !name.includes(city)
}

/** 半马之后还有别的比赛吗 */
const AFTER_IT = /(之后|以后|后面|跑完|完了).{0,6}(还有|还报|还能|有没有|下一场|有什么|有啥)|[别其][的他]比赛/
function laterTold(glance: Glance, name: string): string[] {
  const later = laterRaces(glance).map((race) => `${dayText(race.date, glance.today)}的${race.name}`)
  return later.length
    ? [`有，${name}之后是${later.join('、')}。`]
    : [`没有了，${name}之后日历是空的。`, '又报了哪场，告诉我日期和距离，我替你记上。']
}

const ASKS_IN_TIME = /来得?及|赶得?上|够(不够|吗|用|我?练|准备)|[练准备]+得(完|好|出|过来)/
/**
 * The caller must have made sure that there is a next race. The weeks come without their leading
 * comma; empty text keeps the count in days.
 */
function inTimeTold(glance: Glance, weeks: string): string[] {
  const { days, wanted, forecast } = nextRace(glance)!
  // Swaps the days for weeks inside the finished sentence, so it depends on timeLeft writing the
  // number directly before 天. Otherwise the sentence stays as it was.
  return [
    timeLeft(glance).replace(`${days}天`, weeks || `${days}天`),
    ...(wanted && forecast
      ? [`目标${formatClockDuration(wanted)}，按最近的成绩能跑${formatClockDuration(forecast)}。`]
      : []),
  ]
}

function raceDateTold(glance: Glance): string[] | null {
  const { question, today } = glance
  // 比赛还能去吗 is no question of its date.
  if (/能(不能)?(去|跑|参加|上)|要不要|该不该|去不去|敢/.test(question)) return null
  // The order from here on matters: what comes after the race is answered before the city is
  // checked and before the answer for race day, so it can be asked on the day itself.
  const race = nextRace(glance)
  if (!race) return NO_RACE
  const { name, date, days } = race
  if (AFTER_IT.test(question)) return laterTold(glance, name)
  if (isOtherRace(question, name)) return null
  // 21 days give 3周 and 24 days give 3周多. The comma in front lets the text hang on to the days in
  // the last sentence.
  const weeks = /几周|多少周|几个周/.test(question)
    ? `，${Math.floor(days / 7)}周${days % 7 ? '多' : ''}`
    : ''
  if (!days) return [`就是今天，${name}。`]
  // 还有几周 跑量够吗
  const ofVolume = /(量|公里数?).{0,2}够/.test(question) ? enoughTold(glance) : null
  if (ofVolume) return ofVolume
  // 还有几周 来得及吗
  if (ASKS_IN_TIME.test(question)) return inTimeTold(glance, weeks.slice(1))
  // Takes the first period named that isn't over and is longer than one day. A single date gets no
  // yes or no, since it more likely names the race itself.
  const [asked] = periodsIn(question, today, 'future').filter(({ from, to }) => to >= today && from !== to)
  const isThen = asked && within(asked)({ day: date })
  // 距离 3 月 28 还有几周 asks for no yes.
  const first =
    asked && !(isThen && /几[周天个]|多[久少]/.test(question))
      ? `${isThen ? '有' : `${asked.name}没有`}，`
      : ''
  // Three shapes come out of this. A period that holds the race opens with 有, one that doesn't
  // says so and goes on with 下一场是, and without a period the name comes first. The advice on the
  // longest run needs more than 21 days, as its moment would otherwise be past, and a race over 20
  // km.
  return [
    `${first}${first && !isThen ? '下一场是' : ''}${name}${first && !isThen ? '，' : '在'}${dayText(date, today)}，还有${days}天${weeks}。`,
    ...(days > 21 && race.km > 20 ? ['[做：最后一次最长的跑，放在赛前三周]。'] : []),
  ]
}

/**
 * Sets the goal beside the best time if the question asks for that, else beside the forecast if it
 * asks for the gap, else tells the goal with its pace. A missing forecast just drops its sentence.
 */
function goalTold(glance: Glance): string[] {
  const race = nextRace(glance)
  if (!race) return NO_RACE
  const { name, wanted, km } = race
  if (!wanted) return [`${name}还没有定成绩目标。`, '想定的话，说一句「目标改成…」。']
  const forecast = forecastOver(glance, km)
  // 目标 305 和我 PB 差几分钟
  const best = /PB|最好|纪录/i.test(glance.question)
    ? bestEffortsOf(glance.world, glance.userId, glance.today, ownRecords(glance).activities).distances.find(
        ({ distanceM }) => Math.abs(distanceM / (1000 * km) - 1) < 0.01,
      )?.best?.elapsedSeconds
    : null
  // The best counts if its distance is within one per cent of the race, so 21,097 m serves a race
  // of 21.1 km. The gap is told without a sign: a goal of 11,100 seconds and a best of 11,400 are
  // 300 apart, and the two times beside it show which is faster.
  if (best)
    return [
      `差${formatClockDuration(Math.abs(best - wanted))}，目标${formatClockDuration(wanted)}，最好成绩${formatClockDuration(best)}。`,
      ...(forecast ? [`按最近的成绩能跑${formatClockDuration(forecast)}。`] : []),
    ]
  if (forecast && /差/.test(glance.question)) {
    // Rounded before the sign is tested, so a forecast 0.4 seconds behind the goal counts as no
    // gap and isn't told as one of zero.
    const missing = Math.round(forecast - wanted)
    return [
      missing > 0
        ? `还差${formatClockDuration(missing)}，按最近的成绩能跑${formatClockDuration(forecast)}。`
        : `不差，按最近的成绩能跑${formatClockDuration(forecast)}。`,
    ]
  }
  return [
    `${name}的目标是${formatClockDuration(wanted)}${km ? `，平均${paceText(wanted / km)}` : ''}。`,
    ...(forecast ? [`按最近的成绩能跑${formatClockDuration(forecast)}。想改，说一句「目标改成…」。`] : []),
  ]
}

// ---- The year, to be passed on ----

/** To be copied as it stands */
function yearWordsTold(glance: Glance): string[] | null {
  const { world, today, userId } = glance
  const year = today.slice(0, 4)
  // Day keys begin with the year, so the prefix is enough to pick out this year's runs.
  const runs = ownRecords(glance).activities.filter((one) => isRun(one) && dayOf(one).startsWith(year))
  if (!runs.length) return null
  // Gets this year's runs alone, and leaves out bests that come from the profile, because the
  // sentence speaks of what was run this year.
  const bests = bestEffortsOf(world, userId, today, runs).distances.flatMap(({ best, distanceM }) =>
    best && best.source !== 'PROFILE' && [10_000, 21_097, 42_195].includes(distanceM)
      ? `${bestEffortDistanceLabel(distanceM)}${formatClockDuration(best.elapsedSeconds)}`
      : [],
  )
  // The sum is rounded, not the single runs: three of 5.4 km make 16, not 15.
  return [
    `${year}年，跑了${runs.length}次，${Math.round(sumOf(runs.map(kilometresOf)))}公里。${bests.length ? `最好的几次：${bests.join('，')}。` : ''}明年接着跑。`,
    '照抄就能发。',
  ]
}

export const factTellers: Tellers = {
  'year-in-words': yearWordsTold,
  profile: profileTold,
  'race-date': raceDateTold,
  goal: goalTold,
  shoes: shoesTold,
  night: nightTold,
  'resting-named': restingNamedTold,
  ownStamina: staminaTold,
}
