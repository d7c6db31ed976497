/*
 * Answers questions about a planned session: its pace, heart rate, duration, hour, content and
 * purpose, and whether to run it at all. Most tellers let runMeant or duesMeant pick the session,
 * fall back to nothingOn when there is none, and then go from the most particular wording of the
 * question to a general reply. The result is a list of paragraphs with the answer first, or null
 * where there is nothing to say. An injury often changes the advice, to half the distance or a
 * slow run. Question, last answer and today all travel in the glance, so a teller can pass a
 * narrowed copy of it on.
 */
import { sumOf } from '../../../../src/lib/checks.ts'
import { type DateKey, daysBetween, mondayOf, shiftDateKey } from '../../../../src/lib/time.ts'
import { formatClockDuration } from '../../../../src/training/format.ts'
import { quantityText } from '../../../../src/training/quantities.ts'
import { repsText } from '../../../../src/training/session/reps.ts'
import { strengthPlanOf } from '../../../../src/training/workout/targets.ts'
import { type Glance, runsOfDays } from '../../../figures/glance.ts'
import { weekSituations } from '../../../figures/weeks.ts'
import { bodySituations, injuryFigures } from '../../../figures/body.ts'
import { hoursFigures } from '../../../figures/hours.ts'
import { meFigures, stridesPace } from '../../../figures/ability.ts'
import { type Due, inWords, isHard, isInMorning, isOfTeam } from '../../../figures/plan.ts'
import { type Period, periodsIn } from '../../../figures/periods.ts'
import { clockIn, timeNamed } from '../../../figures/question.ts'
import { nextRace } from '../../../figures/races.ts'
import { dayText, numberIn, paceText } from '../../../figures/words.ts'
import { dayOf, isRun, kilometresOf } from '../../../runs/activity.ts'
import { scriptWithId } from '../../scripts.ts'
import { nextOfTeam, whereText } from '../next-of-team.ts'
import { kmText } from '../records.ts'
import { ownRecords } from '../runs.ts'
import { inHours, minutesOf } from './facts.ts'
import { beside, dueInWords, dueOfDay, nothingOn, paceInWords, stoppedTold, whereOfTeam } from './in-words.ts'
import { ahead, duesMeant, hasPlan, runMeant } from './meant.ts'
import { isWithin, read, spanMeant } from './times.ts'

/** One session: how fast, how long, when, how, and what for */

/** 一组跑几分钟: what its pace makes of each repetition */
function repTimeTold(glance: Glance, due: Due): string[] | null {
  const [step] = due.session.facts.reps?.[0]?.steps ?? []
  // Units other than 公里 and 米 make this 0, so a repetition set in minutes gives null and paceTold
  // goes on to the pace. 1.2 公里 becomes 1200, 400 米 stays 400.
  const metres = step && Number(step.value) * (step.unit === '公里' ? 1000 : step.unit === '米' ? 1 : 0)
  const paces = [...paceInWords(due).matchAll(/(\d+):(\d\d)/g)]
  if (!metres || !paces.length) return null
  // At 4:30 a repetition of 800 metres takes 270 × 800 / 1000 = 216 seconds. A pace given as a
  // range has two matches and so yields two times, joined by a dash.
  const times = paces.map(([, minutes, seconds]) =>
    formatClockDuration(Math.round(((Number(minutes) * 60 + Number(seconds)) * metres) / 1000)),
  )
  return [
    `每组${times.join('–')}，${dueOfDay(due, glance)}按${paceInWords(due)}跑。`,
    ...beside(glance, [due]).slice(0, 1),
  ]
}

/** 有氧跑 + 6 × 100 米: how many, and how long each is */
const STRIDES = /\+ (\d+) × (1\d\d) 米/
/**
 * Loose words such as 末尾 and 快的那 are enough here, because stridesPaceTold also requires strides in
 * the session's name.
 */
export const OF_STRIDES = /100米|百米|加速|冲刺|冲的|快的那|末尾|最后那?几/

/** 那 100 米跑多快: quicker than any of their races, and no sprint */
function stridesPaceTold(glance: Glance, { session }: Due): string[] | null {
  const [, times, metres] = STRIDES.exec(session.name) ?? []
  const pace = stridesPace(glance)
  if (!times || !OF_STRIDES.test(glance.question)) return null
  // The pace is in seconds per kilometre: 240 over 100 metres gives 24 seconds. Where no pace is
  // known, the reply goes by effort instead.
  const seconds = pace && Math.round((pace * Number(metres)) / 1000)
  const each = seconds ? `每次 ${seconds} 秒上下，合 ${paceText(pace)}` : '八九成力'
  return [
    `${each}，放开跑，别冲刺。`,
    bodySituations.injured(glance)
      ? `${injuryFigures(glance).site}还没好，这${times}次先省掉，只慢跑前面那段。`
      : '跑完走回来，喘匀了再跑下一次。',
  ]
}

export function paceTold(glance: Glance): string[] | null {
  const due = runMeant(glance)
  if (!due) return nothingOn(glance)
  // Strides have to be tried before the session's own pace, which would otherwise be given for the
  // quick 100 metres at the end.
  const ofStrides = stridesPaceTold(glance, due)
  if (ofStrides) return ofStrides
  // A measure word has to stand shortly before the time, as in 每组跑几分钟; only 几分几秒 does without. If
  // repTimeTold can't work it out, the ordinary pace is told.
  const ofRep =
    /[组个趟].{0,6}(几分钟|几秒|多少秒|几分几秒|多长时间)|几分几秒/.test(glance.question) &&
    repTimeTold(glance, due)
  if (ofRep) return ofRep
  const pace = paceInWords(due)
  const easy = meFigures(glance).easyPace
  if (!pace && isOfTeam(due) && /长距离|长跑/.test(due.session.name) && easy)
    return [`${easy}，${dueOfDay(due, glance)}没写配速，按轻松跑来。`, '能整句说话就对了，后半程也别追。']
  if (!pace && due.session.name.includes('坡'))
    return [`不看配速，${dueOfDay(due, glance)}按八九成力跑。`, '最后一趟还能跟第一趟一样快，力气就用对了。']
  if (!pace) return null
  const site = injuryFigures(glance).site
  // An injury outranks the kind of session: a hard one becomes a slow run, another one is halved.
  const hint = bodySituations.injured(glance)
    ? `不过${site}还没好，${isHard(due.session) ? '先按慢跑来' : '慢一点、只跑一半'}，疼过 3 分就停。`
    : isHard(due.session)
      ? '第一组宁可慢 3 秒，最后一组还跑得出来就对了。'
      : '能整句说话就对了，觉得喘就再慢一点。'
  return [`${pace}，${dueOfDay(due, glance)}按这个跑。`, hint]
}

export function heartTold(glance: Glance): string[] | null {
  const due = runMeant(glance)
  if (!due) return nothingOn(glance)
  const easy = meFigures(glance).easyHr
  const fast = meFigures(glance).thresholdHr
  // Hard sessions go by the threshold heart rate, the others by the easy one. If the figure needed
  // is missing the answer is null; the other never stands in for it.
  if (isHard(due.session))
    return fast
      ? [
          `后几组到${fast}上下，${dueOfDay(due, glance)}按配速跑就行。`,
          '心率头一两分钟跟不上来，别追着它跑快。',
        ]
      : null
  return easy
    ? [`别过${easy}，${dueOfDay(due, glance)}整段都这样。`, '后半段慢慢往上飘几下没关系，喘了就放慢。']
    : null
}

export function timeTold(glance: Glance): string[] | null {
  const [period] = read(glance).periods
  const runs = duesMeant(glance).filter(({ session }) => session.isRun)
  // Only a longer stretch with at least two runs is summed up. A week with a single run goes on to
  // the answer for one session.
  if (period && period.of !== 'day' && runs.length > 1)
    return [
      `${period.name}跑步大约${inHours(sumOf(runs.map(minutesOf)))}，分${runs.length}次。`,
      '热身和拉伸不算在里面。',
    ]
  const due = runMeant(glance)
  if (!due) return nothingOn(glance)
  const minutes = minutesOf(due)
  if (!minutes) return null
  // 午休一个半小时，来得及吗
  const given = /来得及|赶得上|够吗|够不够/.test(glance.question) && timeNamed(glance.question)
  if (given) {
    // `given` is divided by 60 to compare it in minutes. A run of 60 minutes needs 80 with the
    // margin, which fits into 一个半小时, 90 minutes.
    const needed = minutes + BEFORE_AND_AFTER
    return [
      `${needed <= given / 60 ? '来得及' : '来不及'}，${dueOfDay(due, glance)}大约要${inHours(minutes)}，洗澡换衣服再留 20 分钟。`,
      ...(needed <= given / 60 ? [] : ['[做：说一句「短一点」]，我改给你看。']),
    ]
  }
  // 五点半起来跑完再上班，时间够吗
  const [begun] = clocksIn(glance.question)
  // Compared with undefined because midnight is 0, a valid time.
  if (begun !== undefined && /够|来得及/.test(glance.question)) {
    // Rounded up to the next ten minutes: from 5:30 a run of 65 minutes ends at 330 + 65 + 20 =
    // 415, told as 420, which is 7:00.
    const end = Math.ceil((begun + minutes + BEFORE_AND_AFTER) / 10) * 10
    return [
      `够，${clockText(end)} 前后就能跑完洗好。`,
      `${dueOfDay(due, glance)}大约要${inHours(minutes)}，出门前喝口水、吃半根香蕉。`,
    ]
  }
  // 几点能跑完
  if (/几点/.test(glance.question)) {
    const start = isInMorning(due) ? 7 * 60 : 19 * 60
    const at = isInMorning(due) ? '早上七点' : '晚上七点'
    return [
      `${at}出门的话，${clockText(start + Math.ceil(minutes / 10) * 10)}前后跑完，${dueOfDay(due, glance)}。`,
      `大约要${inHours(minutes)}，洗澡换衣服再留 20 分钟。`,
    ]
  }
  return [`大约${inHours(minutes)}，${dueOfDay(due, glance)}。`, '换衣服、热身和拉伸，再留 20 分钟。']
}

/**
 * Minutes kept for changing and washing. The replies spell out 20 分钟 in their text, so a new value
 * has to be written there as well. timeTold above can use it because it is read only when the
 * function is called.
 */
const BEFORE_AND_AFTER = 20
const clockText = (minutes: number) =>
  `${Math.floor(minutes / 60)}:${String(Math.floor(minutes % 60)).padStart(2, '0')}`

/**
 * matchAll throws without the global flag. The groups are hour, 半 and minutes: 十一点半 gives 十一 and
 * 半, 9:30 gives 9 and 30.
 */
const CLOCK = /(\d{1,2}|十[一二]?|[一二两三四五六七八九])[点:：](半)?(\d\d)?/g
/** Minutes since midnight of each hour that it names */
const clocksIn = (text: string): number[] =>
  [...text.matchAll(CLOCK)].map(([, hours = '', half, minutes]) => {
    const hour = hours.startsWith('十') ? 10 + (hours[1] ? numberIn(hours[1]) : 0) : numberIn(hours)
    // The word is looked for in the whole text, so one 晚上 moves each hour below 12 to the later
    // half: 七点半 becomes 19:30. An hour written as 19 stays as it is.
    const isLate = /下午|晚上|晚饭|傍晚/.test(text) && hour < 12
    return (hour + (isLate ? 12 : 0)) * 60 + (half ? 30 : Number(minutes ?? 0))
  })

/** 十点要去接人，最晚几点出门; 六点半跑，九点半要走，来得及吗 */
export function startTold(glance: Glance): string[] | null {
  const clocks = clocksIn(glance.question.replaceAll(/\s/g, '')).sort((one, other) => one - other)
  // After sorting, the latest time is the deadline and, if there are several, the earliest is the
  // departure: 六点半跑，九点半要走 gives 390 and 570.
  const [end, begun] = [clocks.at(-1), clocks.length > 1 ? clocks[0]! : null]
  const due = runMeant(glance)
  if (end === undefined || !due) return null
  const lasts = minutesOf(due)
  // Rounded down to five minutes, so that the advice is never too late: to be ready at 10:00 after
  // a run of 72 minutes, 600 − 72 − 20 = 508 becomes 505, or 8:25. A negative result would lie
  // before midnight and gives null.
  const start = Math.floor((end - lasts - BEFORE_AND_AFTER) / 5) * 5
  if (!lasts || start < 0) return null
  if (begun !== null)
    return [
      `${begun <= start ? '来得及' : '来不及'}，${clockText(begun)} 出门，${clockText(Math.ceil((begun + lasts) / 10) * 10)} 前后跑完。`,
      `${dueOfDay(due, glance)}大约要${inHours(lasts)}，洗澡换衣服再留 20 分钟。`,
    ]
  const shorter = bodySituations.injured(glance) && !isHard(due.session)
  // With half the run the same example leaves 600 − 36 − 20 = 544, so 9:00 will do.
  const later = Math.floor((end - lasts / 2 - BEFORE_AND_AFTER) / 5) * 5
  return [
    `最晚 ${clockText(start)} 出门，${dueOfDay(due, glance)}大约要${inHours(lasts)}。`,
    ...(shorter
      ? [`${injuryFigures(glance).site}还没好，只跑一半的话，${clockText(later)} 出门也来得及。`]
      : []),
    '回来洗澡换衣服，留了 20 分钟。',
  ]
}

const BREAKFAST_BEFORE = 3 * 60
/** 比赛那天早上几点吃饭: by the start that the question names, else by the next race's */
export function raceBreakfastTold(glance: Glance): string[] {
  const { say } = scriptWithId('race-breakfast-when').answers.at(-1)!
  const start = clockIn(glance.question) ?? nextRace(glance)?.startsAt
  const [hours = 0, minutes = 0] = (start ?? '').split(':').map(Number)
  // A start at 7:30 gives 450 − 180 = 270, so breakfast is done by 4:30. If no start is known, or
  // it is three hours after midnight or earlier, the script's own words are used unchanged;
  // otherwise only their first paragraph is replaced.
  const at = hours * 60 + minutes - BREAKFAST_BEFORE
  return start && at > 0 ? [`${clockText(at)} 吃完，${start} 起跑，提前三小时。`, ...say.slice(1)] : say
}

const lastWeekOf = ({ from }: Period, today: DateKey): Period => {
  // The whole week before the one in which the period begins. For 下周 that is the current week from
  // its Monday, days already past included, since comparedTold also counts what has been run.
  const monday = shiftDateKey(mondayOf(from), -7)
  return {
    from: monday,
    to: shiftDateKey(monday, 6),
    name: monday === mondayOf(today) ? '这周' : '前一周',
    of: 'week',
  }
}

/** 下周是减量周吗, 下周比这周多吗, 1 月排的比 12 月多吗: what is run of it and what is planned */
export function comparedTold(glance: Glance): string[] | null {
  const { question, today } = glance
  const monday = shiftDateKey(mondayOf(today), 7)
  const nextWeek: Period = { from: monday, to: shiftDateKey(monday, 6), name: '下周', of: 'week' }
  const named = periodsIn(question, today, 'future').filter(({ of }) => of !== 'day')
  // 比这周多吗, after another week
  const isOther = named.length === 1 && /[比跟和]$/.test(question.slice(0, named[0]!.at))
  // 比这周多吗 names only what to compare with. The stretch in question then comes from his last
  // answer, or is next week if that named none.
  const one = (isOther ? spanMeant({ ...glance, question: '' }) : named[0]) ?? nextWeek
  const other = (isOther ? named[0] : named.find(({ from }) => from !== one.from)) ?? lastWeekOf(one, today)
  // Adds what has been run to what is still planned, so the current week counts in full: 20 km
  // done and 25 to come make 45. A planned race is left out.
  const kmOf = (period: Period) =>
    sumOf(
      ownRecords(glance)
        .activities.filter((run) => isRun(run) && isWithin({ day: dayOf(run) }, period))
        .map(kilometresOf),
    ) +
    sumOf(
      ahead(glance)
        .filter((due) => due.session.isRun && !due.session.isRace && isWithin(due, period))
        .map(({ session }) => session.km),
    )
  const [next, now] = [kmOf(one), kmOf(other)]
  if (!next || one.to < today) return null
  const difference = Math.abs(next - now)
  const compared =
    difference < 1
      ? `跟${other.name}差不多`
      : `比${other.name}${next > now ? '多' : '少'}${kmText(difference)}`
  // 多少 only asks for an amount; left in, its 多 and 少 would be read as asking for more or less and
  // bring on a 是 or 不是.
  const asked = question.replaceAll('多少', '')
  const isOpen = /还是|哪/.test(asked)
  const asksMore = !isOpen && /多|重|累|涨|加量/.test(asked)
  const asksLess = !isOpen && /减量|恢复周|轻|少|松/.test(asked)
  // More takes at least one kilometre, less takes a drop of over a tenth: against 50 km, 51 is
  // more, but only below 45 is less.
  const isSo = asksMore ? next - now >= 1 : next < now * 0.9
  // 那下周要减吗
  if (/要.{0,4}减/.test(question) && bodySituations.injured(glance))
    return [
      `要，${injuryFigures(glance).site}没好，${one.name}先只跑一半；排的是${kmText(next)}。`,
      `[做：说一句「${one.name}量减一点」]，我拟给你看。`,
    ]
  const word = asksMore || asksLess ? (isSo ? '是，' : '不是，') : ''
  return [
    `${word}${one.name}${kmText(next)}，${compared}。`,
    `${other.name}${other.to >= today ? '跑完' : ''}是${kmText(now)}。${one.of === 'week' ? `嫌多，[做：说一句「${one.name}量减一点」]。` : ''}`,
  ]
}

export function hourTold(glance: Glance): string[] | null {
  if (/[跑练]完|结束|完事/.test(glance.question)) return timeTold(glance)
  const due = duesMeant(glance)[0]
  if (!due) return nothingOn(glance)
  if (isOfTeam(due))
    return [`${dayText(due.day, glance.today)}是${dueInWords(due)}。`, whereOfTeam(glance, due)]
  if (isInMorning(due))
    return [
      `早上跑，七点前后出门最舒服，${dueOfDay(due, glance)}排在上午。`,
      '具体几点你自己定，出门前两小时起来吃点东西。',
    ]
  // 周三的课几点: only the team has an hour.
  const team = nextOfTeam(glance)
  // His own session can fall on the day when the team meets. Then the team's hour and place are
  // told, provided whereText has some.
  const where = team?.day === due.day ? whereText(team, glance.question) : ''
  if (where)
    return [
      `团课${dayText(due.day, glance.today)}${where}。`,
      `你自己的${due.session.name}没有写时间，同一天只跑一堂。`,
    ]
  const usual = hoursFigures(glance).usual
  return [
    `几点跑你自己定，${dueOfDay(due, glance)}没有写时间。`,
    ...(usual ? [`你平时多半${usual}出门，照旧就行。`] : []),
  ]
}

/** 周一的力量课做什么 */
function exercisesTold({ today }: Glance, due: Due): string[] | null {
  const { details } = due.session.plan
  const exercises = strengthPlanOf(details?.trainTask, details?.activityType)?.exercises ?? []
  const [first] = exercises
  if (!first) return null
  return [
    `${dayText(due.day, today)}的${due.session.name}做${exercises.map(({ name }) => name).join('、')}，每样${first.sets}组。`,
    '最后两下吃力、动作不变形，重量就对了；哪样疼就跳过。',
  ]
}

/**
 * 间歇 by itself names a kind of session; it is about the pause only if another 歇 or 休 follows
 * within a few characters.
 */
const OF_REST = /中间|组间|之间|(每组|间歇).{0,4}(歇|休)|歇多[久长]/

export function howTold(glance: Glance): string[] | null {
  const due = runMeant(glance)
  if (!due) return nothingOn(glance)
  const { name, facts, isRun: runs } = due.session
  if (!runs) return exercisesTold(glance, due)
  const { warmup, cooldown, reps, recovery, isJogged, stretch } = facts
  const pace = paceInWords(due)
  // Uphill no pace says how hard it is.
  const paced = pace ? `，${pace}` : name.includes('坡') ? '，用八九成力，不看配速' : ''
  const rests = recovery ? `，中间${isJogged ? '慢跑' : '歇'}${quantityText(recovery)}` : ''
  // The parts stand in the order in which they are run, and absent ones drop out. Repetitions take
  // precedence over a continuous stretch; with no parts at all, the session is told as one slow
  // run.
  const steps = [
    warmup && `先慢跑${quantityText(warmup)}热身`,
    reps ? `跑${repsText(reps)}${paced}${rests}` : stretch && `跑${quantityText(stretch)}${paced}`,
    cooldown && `最后慢跑${quantityText(cooldown)}`,
  ].filter(Boolean)
  const whole = steps.length ? steps.join('，') : `一口气慢慢跑完，${inWords(due.session)}${paced}`
  // Has to come before the check on `recovery`: for strides the walk back is the rest.
  if (STRIDES.test(name) && OF_REST.test(glance.question))
    return ['走回来就是歇，一分钟上下，喘匀了再跑下一次。', `${dueOfDay(due, glance)}都这样。`]
  // What comes before strides is the run itself.
  if (/ \+ /.test(name) && warmup && !/100米|加速|冲刺|全力/.test(glance.question))
    return [
      `${dayText(due.day, glance.today)}先慢慢跑${quantityText(warmup)}${paced}，再放开跑${name.split(' + ')[1]}。`,
      '不用另外热身，开头两公里跑慢点就是。',
    ]
  const asksFaster = /提速|加速段|加快|变速|快的?段/.test(glance.question)
  if (asksFaster && !reps && !stretch && !name.includes('配速'))
    return [
      `没有，${dayText(due.day, glance.today)}从头到尾都慢跑${pace && `，${pace}`}。`,
      ...beside(glance, [due]).slice(0, 1),
    ]
  const isOfRest = OF_REST.test(glance.question) && recovery
  if (isOfRest)
    return [
      `中间${isJogged ? '慢跑' : '歇'}${quantityText(recovery)}，${dueOfDay(due, glance)}都这样。`,
      '下一组开头还喘得厉害，就多走半分钟。',
    ]
  if (/热身/.test(glance.question) && !warmup)
    return [`不用另外热身，${dueOfDay(due, glance)}头两公里跑慢点就是。`, '天冷就先在屋里活动五分钟再出门。']
  if (/热身/.test(glance.question) && warmup)
    return [
      `先慢跑${quantityText(warmup)}热身，${dueOfDay(due, glance)}才开始。`,
      '天冷再多跑几分钟，身上微微出汗就行。',
    ]
  const [, times] = /\+ (\d+) × 100 米/.exec(name) ?? []
  if (times && /100米|加速|冲刺|全力/.test(glance.question))
    return [`放开跑，别冲刺，${times}次 100 米都放在最后。`, '跑到八九成力，走回来再跑下一次，喘匀了才起步。']
  const strides = /\+ \d+ × \d+/.test(name) ? ['末尾那几次 100 米是放开跑，不是冲刺，中间走回来。'] : []
  const [first = ''] = beside(glance, [due])
  return [
    `${dayText(due.day, glance.today)}${whole}。`,
    ...strides,
    ...(bodySituations.injured(glance) ? [first] : reps ? ['第一组宁可慢 3 秒。'] : []),
  ]
}

/**
 * The first match wins, so the order matters. 上坡 7 × 300 米 would also match the short repetitions,
 * as would the 100 metres of strides and the first three digits of 2500; hills, long repetitions
 * and strides therefore stand above them. 有氧 comes last, so that 有氧跑 + 6 × 100 米 gets the purpose
 * of strides.
 */
const PURPOSES: [name: RegExp, purpose: string, why: string][] = [
  [/坡/, '练蹬地的力气', '上坡跑得不快也够累，膝盖受的冲击比平地冲刺小。'],
  [/\d × \d{4}/, '练快而不垮的那段配速', '一组几分钟，刚好喘得说不出整句，比赛里能多撑一截。'],
  [/\+ \d+ × 1\d\d/, '攒耐力，末尾几次 100 米让腿记得快', '放开跑就行，跑完不该喘很久。'],
  [/\d × \d{3}/, '练速度和跑姿', '每组短，歇得够，才跑得快又不变形。'],
  [/长距离|长跑/, '练后半程还跑得动', '腿、补给和脑子，都要习惯跑这么久。'],
  [/恢复/, '让腿缓过来，顺手攒一点量', '跑慢才有用，跑快了下一堂强度课就没腿了。'],
  [/节奏|阈值|乳酸/, '练一个能撑住一小时的快', '半马和全马的配速都靠它垫着。'],
  [/力量|下肢|臀|核心/, '练腿和臀的力气', '跑到后面姿势不垮，靠的是它。'],
  [/有氧|轻松|慢跑/, '攒耐力', '慢跑占了一周的大半，快的才练得动。'],
]

/** 为什么今天没安排 */
function whyFreeTold(glance: Glance, { from, name }: Period): string[] | null {
  const next = ahead(glance).find(({ day }) => day > from)
  return next
    ? [`留着腿给${dueOfDay(next, glance)}，${name}就空着。`, '前几天练的，也要歇着的时候才收得进去。']
    : null
}

export function whyTold(glance: Glance): string[] | null {
  const { periods, kind } = read(glance)
  const [period] = periods
  const due = duesMeant(glance)[0]
  // A free day is explained only if he has a plan and named no kind of session. With a kind, its
  // general purpose is told below, followed by the note that nothing stands there.
  if (!due && !kind && period?.of === 'day' && hasPlan(glance)) return whyFreeTold(glance, period)
  const purpose = due && PURPOSES.find(([name]) => name.test(due.session.name))
  if (!due) {
    // 周四这个节奏跑是练啥的, where none stands there
    const general = PURPOSES.find(([name]) => name.test(kind?.[2] ?? ''))
    const [none] = nothingOn(glance) ?? []
    return general ? [`${general[1]}。`, general[2], ...(none ? [none] : [])] : none ? [none] : null
  }
  if (!purpose) return null
  return [`${purpose[1]}，${dueOfDay(due, glance)}就为这个。`, purpose[2]]
}

/**
 * The reply words this limit as 一成, so the two must agree.
 */
const NEARLY_AS_FAR = 1.1
/** In the first weeks after more than a marathon */
const AFTER_ULTRA_KM = 18
/** Of somebody who hasn't run yet */
const FIRST_KM = 3
/** 明天想跑个 30 行不, where nothing is planned */
function freeTold(glance: Glance): string[] | null {
  const { periods, kind, rest } = read(glance)
  const [period] = periods
  // 今晚能慢跑三公里吗 asks for no session of that kind.
  if (!period || period.of !== 'day' || (kind && !/慢跑|轻松/.test(kind[2]))) return null
  if (bodySituations.injured(glance))
    return [`最多慢跑半小时，${injuryFigures(glance).site}还没好。`, `${period.name}没有排课，本来是歇的。`]
  // The 0 keeps the result from being -Infinity when there was no run in those 28 days.
  const longest = Math.max(0, ...runsOfDays(glance, 28).map(({ entry }) => entry.distanceKm ?? 0))
  const isAfterUltra = weekSituations.ultra(glance)
  // Read from the question without its dates, so that a day of the month isn't taken for a
  // distance. The lookbehind keeps 130 from being read as 30.
  const [, wanted] = /(?<!\d)(\d{1,2})(?=公里|k|[吧行可以不吗\s]|$)/i.exec(rest) ?? []
  if (!longest)
    return Number(wanted) > FIRST_KM
      ? ['太长了，先走走跑跑 20 分钟。', '跑1分钟走1分钟，隔天一次，两三个月就能到5公里。']
      : null
  // After a longest run of 27 km this is 29.7, rounded to 30: 30 is allowed and 31 is too far.
  const most = Math.round(longest * NEARLY_AS_FAR)
  // Asked before the general limit, which the ultra itself can raise: 50 km would allow 55.
  if (isAfterUltra && Number(wanted) > AFTER_ULTRA_KM)
    return [
      `先别跑那么长，${kmText(longest)}的那场还没缓透。`,
      `${AFTER_ULTRA_KM}公里以内慢跑，下坡收着；赛后满六周再拉长的。`,
    ]
  if (!wanted) return ['可以，慢跑一小时以内。', `${period.name}没有排课，本来是歇的。`]
  return Number(wanted) <= most
    ? [`可以，${wanted}公里跑慢点。`, `最近四周你最长跑过${kmText(longest)}，${period.name}没有排课。`]
    : [`太长了，${most}公里就到头。`, `最近四周你最长跑过${kmText(longest)}，一次别多过一成。`]
}

/**
 * The lookbehind before 歇 keeps 可以跑间歇吗 from counting as a wish to rest.
 */
export const MAY_LEAVE_OUT =
  /不(跑|练|去|做|上)(也|都)?(行|可以|成|要紧|没事)|能不(跑|练|去|做)|(可以|能).{0,6}(不(跑|练|去)|(?<!间)歇)|可以不|(偷|躲)个?懒|(逃|翘|跳过)/

/** 周四能不跑吗 */
function leftOutTold(glance: Glance, due: Due): string[] {
  const whole = dueOfDay(due, glance)
  const isKey = isHard(due.session) || /长距离|长跑/.test(due.session.name)
  const site = bodySituations.injured(glance) ? injuryFigures(glance).site : null
  // An injury settles it before the importance of the session is weighed. The offer to delete is
  // made only for a session that isn't the team's.
  return [
    site
      ? `能，${whole}歇掉正好，${site}还没好。`
      : isKey
        ? `能，不过${whole}是要紧的一堂，先丢别的。`
        : `能，${whole}少一次没事。`,
    '少跑的不用补，接着下一堂。',
    ...(isOfTeam(due) ? [] : [`[做：说一句「把${dayText(due.day, glance.today)}的课删掉」]，我拟给你看。`]),
  ]
}

/** 下周哪几天要跑，周四能不跑吗: of the day that it names with that */
export function mayLeaveTold(glance: Glance): string[] | null {
  // Only the part with the request is passed on, so that 下周 in the first half doesn't widen the
  // question beyond 周四.
  const asked = glance.question.split(/[\s，,]+/).find((part) => MAY_LEAVE_OUT.test(part))
  return whetherTold(asked ? { ...glance, question: asked } : glance)
}

const WEEKS_TO_DECIDE = 8
/** 那 3 月的还跑吗, weeks before that race: nobody decides it today. */
function raceKeptTold(glance: Glance, { day, session }: Due): string[] | null {
  // Whole weeks, rounded down: 60 days make 8 and are answered here, 55 make 7 and give null,
  // after which whetherTold treats the race like another session.
  const weeks = Math.floor(daysBetween(glance.today, day) / 7)
  if (weeks < WEEKS_TO_DECIDE) return null
  const whole = `${session.name}还有${weeks}周`
  return bodySituations.injured(glance)
    ? [`先留着，${whole}。`, `赛前八周${injuryFigures(glance).site}还不能不疼地慢跑，再退。`]
    : [`跑，${whole}，照课表练就来得及。`]
}

/** 周日想跑个 30 公里 行吗, where nothing stands */
export const mayRunTold = (glance: Glance) => (runMeant(glance) ? null : freeTold(glance))

/** Whether to run what stands there */
export function whetherTold(glance: Glance): string[] | null {
  // 明天跑完，周一还能跑吗
  const [, later] =
    /(?:完了?我?|这[几两]天\S*了\S*)[，\s]*我?((?:周|下周|后天|明天).+)/.exec(glance.question) ?? []
  // 明天跑完，周一还能跑吗 is asked again as 周一还能跑吗. Each round drops at least one character, so this comes
  // to an end.
  if (later) return whetherTold({ ...glance, question: later })
  const due = runMeant(glance)
  if (!due && !hasPlan(glance) && read(glance).periods.length)
    return stoppedTold(glance) ?? ['可以，慢慢跑，喘就走一段。', '第二天腿酸得厉害，就歇一天再跑。']
  // 周三跑不动，可以慢跑吗
  const { periods } = read(glance)
  // Looks by day alone, whatever kind was asked for. If runMeant finds nothing but a run stands
  // there, a wish for 慢跑 is taken as swapping that run for a slow one.
  const there = ahead(glance).find(
    (one) => one.session.isRun && periods.some((period) => isWithin(one, period)),
  )
  if (!due && there && /慢跑|轻松跑/.test(glance.question))
    return [
      `可以，${dueOfDay(there, glance)}换成慢跑就行。`,
      '少跑的不用补。',
      ...(isOfTeam(there) ? [] : ['[做：说一句「换成慢跑」]，我改给你看。']),
    ]
  if (!due) return stoppedTold(glance) ?? freeTold(glance) ?? nothingOn(glance)
  const ofRace = due.session.isRace ? raceKeptTold(glance, due) : null
  if (ofRace) return ofRace
  // While training is stopped the answer has to be 不跑, so leaving out and the treadmill are
  // considered only when it isn't.
  if (MAY_LEAVE_OUT.test(glance.question) && !bodySituations.stopped(glance)) return leftOutTold(glance, due)
  const whole = dueOfDay(due, glance)
  const site = injuryFigures(glance).site
  // 周三那课能在跑步机上做吗
  if (/跑步机|健身房|室内/.test(glance.question) && !bodySituations.stopped(glance))
    return ['行，坡度调到 1%，照原来的时间跑，旁边放瓶水。', ...beside(glance, [due]).slice(0, 1)]
  if (bodySituations.stopped(glance)) return [`不跑，${site}还在停练。`, `${whole}先放着，不用补。`]
  if (!due.session.isRun) return [`做，${whole}照排的来，疼就停。`, '没空的话少一次也行，不用补。']
  // Comes before tiredness, so an injured runner who is also tired gets the stricter advice. Half
  // the distance is rounded to whole kilometres: 13 gives 7.
  if (bodySituations.injured(glance))
    return isHard(due.session)
      ? [
          `快的先不上，${whole}换成慢跑。`,
          `${site}还没好，疼过 3 分就停。`,
          '[做：说一句「换成慢跑」]，我改给你看。',
        ]
      : [
          `最多跑一半，${whole}跑 ${Math.round(due.session.km / 2)} 公里就回。`,
          `${site}还没好。出门前原地单腿跳十下，疼就换成骑车。`,
          '[做：跑完把疼几分记上]。',
        ]
  if (/累|沉|酸|没睡|熬夜|酒|困|乏/.test(glance.question))
    return [
      `跑，${whole}先减一半。`,
      '热身完腿还沉，就慢跑回家，这也算练过。',
      '[做：说一句「减一半」]，我改给你看。',
    ]
  return [`跑，${whole}照排的来。`, '跑到一半吃力，就收在那儿，少掉的不用补。']
}
