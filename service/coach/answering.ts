import { WEEK_LENGTH } from '../../src/lib/time.ts'
import type { Glance } from '../figures/glance.ts'
import { spaced } from '../figures/words.ts'
import { lengthOf, periodsIn, withoutPeriods } from '../figures/periods.ts'
import { wantsMore } from './after-hurt.ts'
import { saysWhether } from './answers.ts'
import { situations } from './figures.ts'
import { isSure, questionsIn, scriptsMeant } from './choosing.ts'
import { courseOf, hasFever, isIll, painTold } from './reading/body.ts'
import { pastRaceTold } from './goal-cards.ts'
import { changeAsked, type Does, rather, wishBefore } from './reading/change.ts'
import { isOfQuestion } from './reading/everyday.ts'
import { insteadOfWish } from './reading/not-wished.ts'
import { figureIn } from './reading/figure.ts'
import { turnsMeant } from './reading/figure-wording.ts'
import { plannedMove } from './other-day.ts'
import { asksToGo } from './own-day.ts'
import { inFull } from './reading/follow-up.ts'
import { leaningOf, sideMeant } from './reading/following.ts'
import {
  isForOthers,
  isUrgent,
  knownByHeart,
  scripts,
  scriptWithId,
  type Answer,
  type Script,
} from './scripts.ts'
import { forPersons } from './persons.ts'
import { wishesIn } from './several-wishes.ts'
import { sideFirst, whetherToRun } from './side-first.ts'
import { teamsOf } from '../teams/teams.ts'
import { told } from './told/index.ts'
import { asksOfPlan } from './told/planned/meant.ts'
import { inWeatherTold } from './told/planned/weather.ts'
import { isAboutTeam, isOnlyOfTeam, teamChangeTold } from './told/team-changes.ts'
import { letterWished, noticeWished } from './told/team-notice.ts'
import { matesHurt } from './told/mate-body.ts'
import { newSessionTold } from './told/new-session.ts'
import { teamLedBy } from './told/team.ts'
import { isOfOther, nameless, namesOther, speaksOfSomebody } from './told/who.ts'
import { daysMeant, sessionsMeant } from './which-session.ts'

/** What answers a question: what can be reckoned or looked up, else a text of his own */

export interface Answering {
  script: Script
  /** In place of the script's own */
  answers?: readonly Answer[]
  /** Another question that was asked with it */
  also?: Answering
}

/** What answers of a mate where these tellers would answer of the asking one */
const THEIRS: Record<string, string | undefined> = {
  figures: 'mate-figures',
  facts: 'mate-private',
  'now-able': 'mate-goal',
  'my-result': 'mate-best',
  'on-plan': 'mate-plan',
  injuries: 'mate-hurt',
}

/** What answers of the whole team: 我们团今年一共跑了多少, 我们团有人跑进三小时吗 */
const OF_ALL: Record<string, string | undefined> = {
  figures: 'team-sum',
  'now-able': 'team-fastest',
  'my-result': 'team-fastest',
}

const figureOf = (glance: Glance) => figureIn(nameless(glance).replaceAll('某人', ''), glance.today)

/** 给高明排个计划, however it is understood */
const WANTS_PLAN = /(给|帮|替).{1,12}排.{0,4}(计划|课表)/

/** What is asked of somebody else is answered without the asking one's figures. */
function ofOther(glance: Glance, script: Script): Answering | null {
  // A danger says itself of whom it speaks.
  if (isUrgent(script)) return { script }
  // 周遥比我努力多了，好焦虑 asks for nobody's figures.
  if (script.id === 'comparing' && isSure(nameless(glance), script)) return { script }
  if (script.does === 'make' || WANTS_PLAN.test(glance.question))
    return { script: scriptWithId('their-plan') }
  // 高明慢跑心率多少 asks for his.
  const isOfApp = script.id.startsWith('app-') && isSure(nameless(glance), script)
  const asksFigure = !isOfApp && !script.isOfBody && !script.does && namesOther(glance) && figureOf(glance)
  if (asksFigure) return saying(glance, scriptWithId('mate-figures'))
  // 徒弟目标两小时 saves no goal of the asking one's.
  const isOfAim = script.does === 'goal' || (script.id === 'now-able' && !namesOther(glance))
  if (isOfAim) return saying(glance, scriptWithId('their-goal'))
  const isOfPlan = script.tells?.startsWith('planned')
  const theirs = isOfPlan ? 'mate-plan' : THEIRS[script.tells ?? script.id]
  if (theirs && namesOther(glance)) return saying(glance, scriptWithId(theirs))
  if (script.tells === 'figures') return { script: scriptWithId('their-figures') }
  if (script.does || script.tells) return null
  // Whether they may train doesn't hang on the asking one's knee.
  return { script: { ...script, strains: false, trains: false }, answers: answersForOther(script) }
}

/** What a danger's script says to whoever stands beside, else what holds for everybody */
function answersForOther({ answers }: Script): Answer[] {
  const written = answers.flatMap(({ when = [], ...answer }) =>
    when.includes('ofSomeoneElse')
      ? { ...answer, when: when.filter((word) => word !== 'ofSomeoneElse') }
      : [],
  )
  const last = answers.at(-1)
  return written.length ? written : answers.filter((answer) => isOfQuestion(answer) || answer === last)
}

/** 他明天的课能不能删了 is about nobody's own plan. */
const OF_THEM = /^那?[他她](?!说|让|叫|问|约|喊|要我|想让|嫌)/

/** They speak of one run. */
const OF_ONE_RUN = new Set(['last-run', 'last-race', 'reps'])
/** 上个月的间歇跑得怎么样 */
function isOfSeveralRuns({ question, today }: Glance): boolean {
  const [period] = periodsIn(question, today)
  return period !== undefined && lengthOf(period) > WEEK_LENGTH && !/次|场|那[天回堂]|最/.test(question)
}

/** They say whether to run, or whether to in such weather: of a session that is named the one hangs on the other. */
const OF_WEATHER = [
  'snow-ice',
  'hard-in-bad-weather',
  'whether-ahead',
  'team-go',
  'rain',
  'heavy-rain',
  'long-moved-by-weather',
  'cold',
]

/** They tell of one time, and 今年比去年跑得少吗 asks of two. */
const OF_ONE_TIME = new Set(['year', 'month', 'this-week', 'last-week'])
const isOfTwoTimes = ({ question, today }: Glance) =>
  question.includes('比') && periodsIn(question, today).length > 1

const BESIDE_MATE = /(?=.*[多少快慢差远勤])(我.*比某人|某人.*(还是我|比我))/

/** Whether somebody may do more hangs on what hurts them. */
const OF_MORE = new Set([
  'lead-change-group',
  'lead-extra',
  'lead-can-lead',
  'lead-marathon-ready',
  'lead-pacing-teach',
  'mate-add-load',
  'mate-reach',
  'team-keep-up',
])

/** Who asks to have it written down wants a draft. */
const ASKS_MAY = /^(?!.*[帮加排安添换改]).*[跑拉练]个?.*(行吗|行不行?|可以吗|可以不|能行吗|会不会太.*)[？?]*$/

/** 我膝盖伤了, 以前崴过: told, where 我伤过几次 asks */
const TELLS_HURT = /(伤|扭|崴|摔|骨折)(到|着)?[了过][啊呀呢。]*$/
const LONG_AGO = /过[啊呀呢。]*$|以前|去年|年前|小时候/

/** 屁股一侧坐久了疼 还能练吗: what an ache is called helps nobody who asks whether to run on. */
const leavesOpenWhether = (glance: Glance, script: Script): boolean =>
  script.matter === 'hurt' &&
  !script.stopsAll &&
  !isUrgent(script) &&
  ['hurts', 'returns'].includes(courseOf(glance.question) ?? '') &&
  asksToGo(glance) &&
  !saysWhether(glance, script)

/** Null where the script has nothing to say to this question */
function saying(glance: Glance, written: Script): Answering | null {
  const script = forPersons(written, glance.persons)
  // 多久能跑 5 公里, of somebody who begins at 62 or with 260 斤
  const ofPerson = script === written ? null : sideMeant(glance.question, script)
  if (ofPerson?.isItsOwn) return { script, answers: [{ say: ofPerson.of.say }] }
  // 周三的间歇能全力冲吗 asks first whether.
  // 周三间歇可以上了吧 wants nothing cleared away.
  const isBeside = script.tells === 'planned-how' || script.does === 'free'
  // Whoever says that he is hurt wants no list of his injuries.
  if (script.tells === 'injuries' && TELLS_HURT.test(glance.question) && situations.onlyTells!(glance))
    return saying(glance, scriptWithId(LONG_AGO.test(glance.question) ? 'old-injury' : 'pain'))
  const asksHow = isBeside && situations.injured!(glance) && wantsMore(glance)
  if (asksHow) return saying(glance, scriptWithId('whether-ahead'))
  if (OF_MORE.has(script.id) && matesHurt(glance)) return saying(glance, scriptWithId('mate-may-run'))
  const isOfPlan = script.does !== undefined || script.tells?.startsWith('planned')
  if (isOfPlan && OF_THEM.test(glance.question)) return { script: scriptWithId('their-plan') }
  // 跑两分钟就喘 tells of oneself.
  if (script.id.startsWith('their-') && !isOfOther(glance) && !speaksOfSomebody(glance.question)) return null
  // 我上周跑量比高明多多少, 唐果跑得多还是我多
  if (script.tells === 'figures' && BESIDE_MATE.test(nameless(glance)))
    return saying(glance, scriptWithId('mate-versus'))
  const isOfMore =
    (OF_ONE_RUN.has(script.id) && isOfSeveralRuns(glance)) ||
    (OF_ONE_TIME.has(script.id) && isOfTwoTimes(glance))
  if (isOfMore) return saying(glance, scriptWithId('own-figures'))
  // 全马目标定多少, of somebody whose next race is a half marathon
  const overOther =
    script.id === 'goal-how-high' &&
    situations.overOther!(glance) &&
    saying(glance, scriptWithId('goal-over'))
  if (overOther) return overOther
  const ofAll = OF_ALL[script.tells ?? script.id]
  if (ofAll && isAboutTeam(glance) && !/我(?!们)/.test(glance.question))
    return saying(glance, scriptWithId(ofAll))
  // 帮我安排下周团课
  if (script.does === 'make' && isAboutTeam(glance) && !/我自己/.test(glance.question) && teamLedBy(glance))
    return { script: scriptWithId('team-week') }
  const found = !isForOthers(script) && isOfOther(glance) && ofOther(glance, script)
  if (found) return found
  // 周日想跑个 30 公里的山 行吗 asks first whether that is wise.
  const mayRun = script.does === 'add' && ASKS_MAY.test(glance.question) ? told(glance, 'planned-may') : null
  if (mayRun) return { script: scriptWithId('whether-ahead'), answers: [{ say: mayRun }] }
  // 明天零下 8 度，要不要把课往后挪 asks whether, and wants nothing drafted yet.
  const isAsked = script.does && /要不要|用不用|该不该|需不需要|怎么办|咋办/.test(glance.question)
  const inWeather = OF_WEATHER.includes(script.id) || isAsked ? inWeatherTold(glance) : null
  if (inWeather) return { script: scriptWithId('whether-ahead'), answers: [{ say: inWeather }] }
  const does = script.does && changeAsked(glance.question)
  // 一周只想跑三次 speaks of one's own days.
  const isOfWeek =
    does === 'only' ||
    (['free', 'less', 'ease'].includes(does || '') && !daysMeant(glance).length) ||
    // 每周加到 100 公里
    (does === 'more' && /每个?周|一周|周跑量|月跑量/.test(glance.question))
  const ofTeam = does && (!isOfWeek || isAboutTeam(glance)) && teamChangeTold(glance, does)
  if (ofTeam) return { script: scriptWithId('team-change'), answers: [{ say: ofTeam }] }
  if (does === 'add' && isAboutTeam(glance)) return { script: scriptWithId('team-add') }
  // 17 号有比赛，那周的课怎么调 asks for no race in the calendar.
  if (
    does === 'enter' &&
    /怎么|要不要/.test(glance.question) &&
    !/加|记|添|写|放|录|登/.test(glance.question)
  )
    return null
  const past = does === 'enter' ? pastRaceTold(glance) : null
  if (past) return { script, answers: [{ say: past }] }
  // 周日早上带大家跑什么好 wants one session, and no whole week.
  const ofDay = script.id === 'lead-which-session' ? told(glance, 'teamDay') : null
  if (ofDay) return { script, answers: [{ say: ofDay }] }
  // 小腿不怎么疼了 能慢跑试试吗, of whoever mustn't run yet, wants to know what comes first.
  const isTrying =
    script.id === 'pain' &&
    situations.stopped!(glance) &&
    ['better', 'eases'].includes(courseOf(glance.question) ?? '') &&
    asksToGo(glance)
  if (isTrying) return { script: scriptWithId('injury-return') }
  if (!script.tells) {
    if (leavesOpenWhether(glance, script)) return { script: scriptWithId('pain') }
    const side = isUrgent(script) ? null : (sideFirst(glance, script) ?? whetherToRun(glance, script))
    return { script, ...(side && { answers: [{ say: [...side] }] }) }
  }
  const say = told(glance, script.tells)
  return say && { script, answers: [{ say }] }
}

/** Who says that it hurts or that he is ill hears of that, before any figure or plan. */
const isAboutBody = (question: string) =>
  isIll(question) || hasFever(question) || ['hurts', 'returns'].includes(courseOf(question) ?? '')

/** 膝盖不舒服，周三的间歇换成慢跑 asks for what is right, unless it is worse than that. */
const GENTLER = /[换改].{0,3}(慢跑|轻松|恢复跑|走|骑|游泳|椭圆|瑜伽|拉伸|休息)/
const SEVERE = /肿|瘸|骨|刺|剧|很疼|特别疼|疼得|走不|夜里|胸|晕|崴|断|扭/

/** 膝盖疼，是跑太长了还是鞋的事 wants no shorter run. */
const ASKS_CAUSE = /是[^，。\s]{1,8}还是|是不是因为|为什么|怎么回事/

const goesLater = (glance: Glance): boolean => {
  const move = plannedMove(glance)
  return move?.to !== undefined && move.to > move.day
}

const asksLess = (glance: Glance, { does }: Script) =>
  !SEVERE.test(glance.question) &&
  !ASKS_CAUSE.test(glance.question) &&
  ((does === 'replace' && GENTLER.test(glance.question)) ||
    // 全家流感，计划往后推一周; 膝盖疼 周三的间歇挪到周四
    (does === 'move' && (/往后|推迟|延后|改天|过几天/.test(glance.question) || goesLater(glance))) ||
    (does === 'less' &&
      // 跟腱有点紧 明天的课缩短一半 asks nothing.
      (!questionsIn(glance.question).length ||
        (situations.injured!(glance) && !situations.hurtsElsewhere!(glance)))))

/** What tells of the team's session where these would tell of one's own */
const OF_MEETING: Record<string, string | undefined> = {
  planned: 'team-what',
  'planned-how': 'team-what',
  'planned-hour': 'team-when',
  'planned-pace': 'team-session-pace',
}

const ASKS_AMOUNT = /几组|几个(?!人|补给|水站|急救)|几米|多远|几公里|多少公里|路线|哪条[路线]/

/** 周三练啥 asks of one's own day, 周三的团课练什么 and 周三400几组 of the team's: what speaks of it first */
function whoseDay(glance: Glance, first: Script, meant: readonly Script[]): Script[] {
  const { question } = glance
  const [isOfTeam, isOnlyTeams] = [isAboutTeam(glance), isOnlyOfTeam(glance)]
  const asksAmount = ASKS_AMOUNT.test(question)
  const isOwnDay =
    first.id === 'team-what' &&
    !isOfTeam &&
    !asksAmount &&
    !namesOther(glance) &&
    sessionsMeant(glance).length > 0
  if (isOwnDay) return [scriptWithId('planned')]
  if (first.tells === 'figures' && !namesOther(glance) && asksOfPlan(glance))
    return [meant.find(({ tells }) => tells?.startsWith('planned')) ?? scriptWithId('planned')]

  const asksMeeting = /集合|碰头|碰面/.test(question) && !/半马|全马|马拉松|比赛/.test(question)
  const asksFacts = asksMeeting || (asksAmount && (isOfTeam || isOnlyTeams))
  const instead = isOnlyTeams ? OF_MEETING[first.id] : undefined
  const meeting = asksFacts ? (asksMeeting ? 'team-when' : 'team-what') : instead
  const ofMeeting = meeting ? [scriptWithId(meeting)] : []
  const isOfPlan = first.tells?.startsWith('planned') === true
  // 周三的400米我跑几个
  const isAmount = asksAmount && isOnlyTeams && !isForOthers(first) && !/[跑练]了/.test(question)
  if (!(isOfPlan && (meeting || isOfTeam)) && !(isAmount && !first.does && !first.isOfBody)) return []
  const ofTeam = meant.filter(isForOthers)
  return isAmount || instead ? [...ofMeeting, ...ofTeam] : [...ofTeam, ...ofMeeting]
}

const scriptThat = (does: Does) => scripts.find((script) => script.does === does)!

const FAIRLY = 0.3
/** 受伤了要不要退群, 小腿疼队里的人知道吗: asked of the team or the app, by whoever is hurt */
const isBesideBody = (question: string, script: Script) =>
  (isForOthers(script) || script.id.startsWith('app-')) &&
  scriptsMeant(question).some(({ of, likelihood }) => of === script && likelihood > FAIRLY)

/** What only who leads a team asks: for anybody else it comes after all that is their own. */
const isOfLeading = ({ id }: Script) => id.startsWith('lead-')
function ownFirst(glance: Glance, meant: readonly Script[]): Script[] {
  const isTheirs = isAboutTeam(glance) || teamLedBy(glance) !== undefined
  const later = isTheirs ? [] : meant.filter(isOfLeading)
  return [...meant.filter((script) => !later.includes(script)), ...later]
}

/** 明天的课删掉 */
const TAKES_OUT = /(删|取消|拿|去|清)(掉|了|空)?[吧啊]?$/

const MORE_THAN_GUESSED = 0.1
const HARDLY_SURE = 0.75
const ASKS_AHEAD =
  /怎么|该|要不要|能|可以|合适|会不会|正常|计划|课表|排|接下来|以后|后面|明[天年早]|下[次周个]|目标/
/** They speak of what may come, or in general, where a question of what was has nearly the same words. */
const NEAR_RECORDS = /^(planned-(longest|hardest|count|left|next)|than-then)$/

/** 夏天那会配速是不是比现在慢, 累计跑了多少小时了: what was is looked up before anything is said of it in general. */
function whatWasFirst({ question, today }: Glance, meant: readonly Script[]): Script[] {
  const [likeliest, ...others] = scriptsMeant(question)
  const figures = others.find(
    ({ of, likelihood }) => of.tells === 'figures' && likelihood > MORE_THAN_GUESSED,
  )
  if (!likeliest || !figures || likeliest.likelihood > HARDLY_SURE || ASKS_AHEAD.test(question))
    return [...meant]
  const { of: first } = likeliest
  // 昨天骑车一小时 心率 130 记一下
  if (first.isReport && !questionsIn(question).length) return [...meant]
  if (first.does || first.isOfBody || isUrgent(first) || (first.tells && !NEAR_RECORDS.test(first.tells)))
    return [...meant]
  const times = periodsIn(question, today)
  const isPast = times.length
    ? times.every(({ from }) => from <= today)
    : /[跑练隔]了|过|有几[次回]|累计|历史|上次|那[次场]|平均/.test(question)
  const [turn] = turnsMeant(withoutPeriods(question, today))
  if (!isPast || turn!.of === 'none' || (!times.length && turn!.likelihood < HARDLY_SURE)) return [...meant]
  return [figures.of, ...meant.filter((script) => script !== figures.of)]
}

/** Their texts hold for every day: 周三下雪取消 is better said in one's own words. */
const ANY_DAY = ['write-notice', 'lead-write-cancel', 'write-dinner', 'write-holiday-notice']
const TELLS_TEXT = ['teamReport', 'matePraise', 'mateMessage']
const writesItself = ({ id, tells = '', answers }: Script) =>
  !ANY_DAY.includes(id) && (TELLS_TEXT.includes(tells) || answers.at(-1)?.say[0]?.startsWith('复制') === true)

/** 下周娃放假 家里没人 我还能练全马吗: where the whole is like nothing that he knows, what it surely asks in the end */
function endOf({ question }: Glance): string | null {
  const parts = question.split(/[\s，,。；;！!]+/).filter(Boolean)
  const ends = parts.slice(1).map((_, place) => parts.slice(place + 1).join(' '))
  const isAsked = (end: string) => {
    const [first] = questionsIn(end).length ? scriptsMeant(end) : []
    return first !== undefined && first.likelihood > HARDLY_SURE && !first.of.does && !first.of.isAside
  }
  return ends.find(isAsked) ?? null
}

/** 明天宿舍断网吗 is like a question of tomorrow's session only by its day. */
const OF_OWN_DAY =
  /[跑练课赛歇休息动骑游走爬坡组米里长远快慢难累轻重疼伤病酸去来上做干弄搞排安行能可要该用还我你他她咱早晚呢]|强度|力量|热身|拉伸|计划|比/
const ASKS_WHETHER_SO = /[吗没]$|(.)[不没]\1|会不会|有没有/
function isOutThere({ question, today }: Glance, first: Script): boolean {
  const rest = withoutPeriods(question, today).replace(/[\s？?。]+$/, '')
  const isOfPlan = first.tells === 'planned' || first.tells === 'planned-whether'
  return isOfPlan && !isSure(question, first) && ASKS_WHETHER_SO.test(rest) && !OF_OWN_DAY.test(rest)
}

function answeringOne(glance: Glance): Answering {
  const { question, wishes } = glance
  if (wishes) return { script: scriptThat(wishes.length > 1 ? 'several' : wishes[0]!.does) }
  const wish = nameless({ ...glance, question: wishBefore(question) })
  const meant = whatWasFirst(
    glance,
    ownFirst(
      glance,
      scriptsMeant(wish).map(({ of }) => {
        const other = insteadOfWish([wish, question], of.does) ?? rather(question, of.does)
        return other ? scriptWithId(other) : of
      }),
    ),
  )
  const [first] = meant
  if (first && (isUrgent(first) || knownByHeart(question))) return saying(glance, first) ?? { script: first }
  if (first && isOutThere(glance, first)) return { script: scriptWithId('unseen') }
  const isWritten = first !== undefined && isSure(wish, first) && writesItself(first)
  const isOfMate = isWritten && TELLS_TEXT.includes(first.tells ?? '')
  if (letterWished(glance) && !isOfMate) return saying(glance, scriptWithId('mate-tell'))!
  const notice = !isWritten && noticeWished(glance) && saying(glance, scriptWithId('write-notice'))
  if (notice) return notice
  const made = newSessionTold(glance)
  if (made) return { script: scriptWithId('lead-which-session'), answers: [{ say: made.map(spaced) }] }
  if (wishesIn(glance).length) return { script: scriptWithId('several-changes') }
  // Who tells of a run and asks something wants an answer.
  const asking = first?.isReport ? questionsIn(question).join('，') : ''
  if (asking && !scriptsMeant(asking)[0]?.of.isReport) return answeringOne({ ...glance, question: asking })
  // What would send somebody running who complains of something waits for that; of another's knee others speak.
  const isGentler = first !== undefined && isSure(question, first) && asksLess(glance, first)
  // 发烧了 明天的课删掉 is right as it is wished.
  const isLeftOut = first?.does === 'free' && isSure(wish, first) && TAKES_OUT.test(question)
  const isTooSoon =
    !first ||
    (first.trains && !isGentler) ||
    first.yieldsToBody ||
    // 先不跑了 最近感冒 计划推迟一周 puts off no race.
    (first.does === 'race' && isIll(question) && !/比赛|马拉松|半马|全马/.test(question)) ||
    // 37 度 8 is no weather.
    (hasFever(question) && !first.isOfBody && !isLeftOut) ||
    // 右膝现在 1 分，记一下 is kept with the knee.
    (first.id === 'remember' && painTold(question) !== null) ||
    !(isSure(wish, first) || isBesideBody(wish, first)) ||
    // Who has no plan has nothing to change, but may be hurt.
    (first.does !== undefined && !isIll(question) && !situations.ownPlan!(glance))
  const ofBody =
    isTooSoon && isAboutBody(question) && !namesOther(glance)
      ? [
          ...meant.filter(({ isOfBody }) => isOfBody),
          scriptWithId(isIll(question) || hasFever(question) ? 'ill' : 'pain'),
        ]
      : []
  const isOfPlan = first?.tells?.startsWith('planned')
  const ofDay = first ? whoseDay(glance, first, meant) : []
  // Where the runner's own plan has none, the team's may.
  const hasTeam = teamsOf(glance.world, glance.userId).length > 0
  const elsewhere = isOfPlan ? [scriptWithId(hasTeam ? 'team-when' : 'check-week')] : []
  const before = first && !namesOther(glance) ? bodyBefore(glance, first) : null
  for (const script of [...ofBody, ...(before ? [before] : []), ...ofDay, ...meant, ...elsewhere]) {
    const found = saying(glance, script)
    if (found) return found
  }
  const end = endOf(glance)
  return end ? answeringOne({ ...glance, question: end }) : { script: scriptWithId('fallback') }
}

/** 大姨妈第一天 明天的课照跑吗: what is told of the body decides of the session, too. */
function bodyBefore({ question }: Glance, { id }: Script): Script | null {
  if (id !== 'whether-ahead') return null
  const told = question.split(/[\s，,。；;！!]+/).filter(Boolean)
  for (const part of told.slice(0, -1)) {
    const [likeliest] = scriptsMeant(part)
    if (likeliest && likeliest.likelihood > HARDLY_SURE && likeliest.of.leaves) return likeliest.of
  }
  return null
}

const isOfRun = ({ script, answers = script.answers }: Answering) =>
  script.ofRun === true || answers.some(({ card }) => card)

/** 比夏天快了没 says of nothing what it compares. */
const BESIDE_IT = /^比(?!赛)/

/** 配速是什么，6 分半算快吗: each gets its answer, the second in a few words. */
function answeringBoth(glance: Glance): Answering | null {
  const [first, second, ...more] = questionsIn(glance.question).map((part) => part.trim())
  if (!first || !second || more.length || glance.complaint || knownByHeart(glance.question)) return null
  const whole =
    leaningOf(second) > 0.5 || BESIDE_IT.test(second)
      ? inFull(second, { question: first, answer: '' }, glance.today)
      : second
  // 高明这周练了几次，是不是太多 stays about him.
  const isStillOther = namesOther({ ...glance, question: first }) && isOfOther(glance)
  if (isStillOther && !namesOther({ ...glance, question: whole })) return null
  const [one, other] = [first, whole].map((question) => answeringOne({ ...glance, question })) as [
    Answering,
    Answering,
  ]
  const [firstMeant, otherMeant] = [first, whole].map((text) => nameless({ ...glance, question: text }))
  // 周三要不要取消，好几个人出差 is one question, which only as a whole says of whom.
  const [all] = scriptsMeant(nameless(glance))
  if (all && all.likelihood > 0.9 && all.of !== one.script && all.of !== other.script) return null
  // 上次全马是哪天 离现在几周了: of that day
  if (one.script.tells === 'figures' && /^[离距到]+(现在|今天)/.test(second)) return null
  // 上周跑了多少 再上周呢 is read together.
  if (one.script.tells === 'figures' && whole !== second) return null
  // 还有几周 来得及吗: whether there is time says how much of it, too.
  if (one.script.id === 'race-countdown' && other.script.id === 'race-in-time') return null
  // 你好 跑完要拉伸吗
  if (one.script.isAside && isSure(otherMeant!, other.script)) return other
  const isEach = isSure(firstMeant!, one.script) && isSure(otherMeant!, other.script)
  if (!isEach || isUrgent(one.script) || isUrgent(other.script)) return null
  // 明早练啥 几点起, 下次力量哪天 练多久: both of one session
  const { tells } = one.script
  const isTogether =
    tells === 'figures' ||
    tells === 'planned' ||
    tells === 'teamWhen' ||
    (whole !== second && tells?.startsWith('planned'))
  const isSame =
    one.script === other.script &&
    (isTogether || one.answers?.[0]!.say.join() === other.answers?.[0]!.say.join())
  // After a run's name the other question may be about that run, and two cards are one too many.
  return isSame || isOfRun(one) || isOfRun(other) ? null : { ...one, also: other }
}

/** 那周末还能去吗, 就慢慢跑两公里: whoever mustn't run asks whether it may be a little. */
const ASKS_WHETHER =
  /(比赛|马拉松|半马|全马).{0,4}怎么办|退赛|(还?能|可以|要不要|该不该|行|敢|想|就|那).{0,10}(跑|练|去|比赛|参加|上课|动)|[跑练去]不[跑练去]|(跑|练|去)(一下|一点|两|慢|短)|没事(吧|了|的)|不去(医院|看)|(要|用)(去|看)(医|大夫)/
const frees = ({ does }: Script) => does === 'free' || does === 'keep'
/** After a danger nothing that has to do with running, and no other ailment's advice */
const leadsOut = (script: Script, question: string) =>
  !frees(script) &&
  (script.isOfBody ||
    script.id === 'fallback' ||
    /跑(?!鞋)|练|赛|课|马拉松|半马|运动|健身|长距离|间歇/.test(question))

export function answering(glance: Glance): Answering {
  const { question, complaint, wishes } = glance
  const found = (wishes ? null : answeringBoth(glance)) ?? answeringOne(glance)
  const { script, answers } = found
  if (isUrgent(script) || script.stopsAll || !complaint) return found
  // Who should be on the way to a hospital talks of nothing else.
  if (complaint.stop && isUrgent(scriptWithId(complaint.stop)) && !script.isAside)
    return { script: scriptWithId(complaint.stop) }
  // An ailment's advice is that, whichever side of it is asked for.
  const isReckoned = answers !== undefined && (!script.isOfBody || script.tells !== undefined)
  const isTooSoon =
    script.trains ||
    // 但是我明天有长距离
    (complaint.stop && script.tells?.startsWith('planned')) ||
    (complaint.stop && !isReckoned && leadsOut(script, question)) ||
    (!isReckoned && ASKS_WHETHER.test(question) && !frees(script))
  if (!isTooSoon) return found
  if (complaint.stop) return { script: scriptWithId(complaint.stop) }
  // What tells of the illness itself is answered by what it is: 有点鼻塞，能跑吗
  const tellsOfIt = script.isOfBody && (isIll(question) || script.matter === 'ill')
  return complaint.isIll && !tellsOfIt ? { script: scriptWithId('while-ill') } : found
}
