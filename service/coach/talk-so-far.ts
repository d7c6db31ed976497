import {
  asksMoreOf,
  everSoLong,
  ofFact,
  ofFigure,
  tellsAmounts,
  tellsRuns,
  tellsFigures,
  withFigures,
} from './after-figures.ts'
import {
  GOES_BACK,
  chosenInstead,
  dayAfterDraft,
  firstBack,
  forSomeOfTeam,
  eachWeekToo,
  goneInstead,
  insteadOfThere,
  leftOnDay,
  ofDraft,
  ofDraftedDay,
  ofKeptDay,
  ofTeamDraft,
  offerTaken,
  ofWeeks,
  SAYS_DROP,
  swapOfBoth,
  takenUp,
  tiredByDraft,
  toDayBeside,
} from './after-plans.ts'
import { ofHurt } from './after-hurt.ts'
import { ofNotice } from './after-notice.ts'
import { ofTelling } from './after-telling.ts'
import { ofOtherSession, ofSameSession } from './after-team.ts'
import type { DateKey } from '../../src/lib/time.ts'
import type { Glance } from '../figures/glance.ts'
import type { Meant } from './reading/examples.ts'
import { periodsIn } from '../figures/periods.ts'
import { askedOfAim, OF_PACING } from './aim-asked.ts'
import { leavesOf } from './answers.ts'
import { likelihoodOf, scriptsMeant, dangerOfBoth, questionsIn } from './choosing.ts'
import { lastAnswer, type Conversation } from './conversation.ts'
import { assentTold, draftBefore, isWaiting, sinceDone } from './draft-before.ts'
import { situations } from './figures.ts'
import { asking, goingOn, oddsOf, standingOf, type Read, type Talk } from './going-on.ts'
import { askedOfWeek } from './first-week.ts'
import { enteredInFull, goalInFull, raceInParts, raceMended } from './goal-cards.ts'
import { courseOf, NAMED, placeNamed } from './reading/body.ts'
import { changeAsked, freesPlainly } from './reading/change.ts'
import { answerMeasured } from './reading/everyday.ts'
import { isKnownWording } from './reading/figure-wording.ts'
import { distanceIn } from './reading/figure-parts.ts'
import { isOnlyPart } from './reading/figure-follow-up.ts'
import { isExpected, leaningOf, sideMeant, worseSaid } from './reading/following.ts'
import { ofTimeBefore, paceForAim, withOtherTime, paceOfTime } from './reading/other-time.ts'
import { plain } from './reading/plain.ts'
import { asksToGo, stopInWords, verdictOn } from './own-day.ts'
import { verdictSaid } from './reading/verdict-said.ts'
import { runSideIn } from './reading/run-side.ts'
import {
  forSlim,
  isAilment,
  isForRunners,
  isUrgent,
  knownByHeart,
  scriptWithId,
  thingNamed,
  withFact,
  withSides,
  writesDown,
  type Script,
} from './scripts.ts'
import { amountAlone, isOnlyAmount, MENDS, tellsAmount, tellsExercises } from './record-cards.ts'
import { datedSince } from './told/unrecorded.ts'
import { aboutOther, matesNamed, nameless } from './told/who.ts'
import { factMended } from './memory.ts'
import {
  askedOfNoted,
  asksForMemory,
  injuryToNote,
  mendedInjury,
  otherSideHurts,
  stateWished,
} from './noted-asked.ts'
import { mendsWish, OF_SESSIONS, wishesNext } from './next-wishes.ts'
import { REST } from './talked-session.ts'
import { namesSession } from './which-session.ts'
import { changesPlan } from './wishes.ts'

/** How a question is meant in its conversation */

// ---- After what he wrote down ----

/** 是早上跑的, 是前天 */
const IS_THEN = /^(?:哦|应该|其实|就)*是((?:今天|昨[天晚]|前天|周.)|.{2,6}[跑骑游走]的)[吧啊]?$/
/** 大概 50 分钟, 距离也错了，是 10 公里: of the run that he has written down, with all that was put right before */
function ofRun(conversation: Conversation, glance: Glance): Read | null {
  const { topic, asked: before } = conversation
  // 是前天，不是昨天
  const text = glance.question.replace(/(?<=是.+)[\s，,]+不是[^\s，,]+$/, '')
  if (topic !== 'log-activity' || !before || /[吗么呢？?]$/.test(text)) return null
  const [, then] = IS_THEN.exec(text) ?? []
  const isMend = !then && MENDS.test(text) && /\d|[昨前]天|今[早天]|周./.test(text)
  if (!isMend && !then && !isOnlyAmount(glance)) return null
  conversation.asked = `${before}，${isMend ? text : `改成${then ?? amountAlone(text)}`}`
  return { question: conversation.asked, side: { script: scriptWithId(topic) } }
}

/** 三个月后跑 5 公里 in 三个月后跑 5 公里 帮我定个目标 */
function goalTold(said: string): string {
  const after = said.replace(/^.*目标[是定成为]*\s*/, '')
  const goal = after || said.replace(/[\s，,]*(帮我|给我|给自己|想)*[定设立存]一?个?(小)?目标$/, '')
  return goal.replace(/[吗么行不？?\s]+$/, '')
}

const ALSO_NOT =
  /^(还有|[，,\s])*周[一二三四五六日天末](早上|晚上|中午|下午)?也(不行|不能跑?|没空|有事|跑不了)$/
const ONLY_SET = /^(重量|每组|一共|都?是|[，,\s])*\d+(\.\d+)?\s*(公斤|kg|斤|组|个|次)的?[吧啊]?$/i
/** 改成周四: what he has just written down, as it should be */
function ofRecord(talk: Talk): Read | null {
  const { glance, text, before, script } = talk
  const whole = (question: string) => ({ question, side: { script } })
  // 今天早上 5 公里, after 帮我记一次跑步
  const isOpen = script.id === 'log-activity' && !tellsAmount({ ...glance, question: before })
  if (isOpen && tellsAmount(glance)) {
    talk.conversation.asked = `${before}，${text}`
    return whole(talk.conversation.asked)
  }
  if (script.id === 'log-strength' && tellsExercises(glance)) return whole(`${before}，${text}`)
  // 重量 40 公斤, which wasn't told before
  if (script.id === 'log-strength' && ONLY_SET.test(text)) {
    talk.conversation.asked = `${before}，改成${text}`
    return whole(talk.conversation.asked)
  }
  // 那就定这个 记上吧: the profile keeps the goals of races, he himself any other.
  if (talk.side?.of.side === 'save-goal' && distanceIn(before) && !writesDown(script))
    return asking(`记住我的目标是${goalTold(before)}`)
  // 明天跑什么 is no part of what was written down.
  const [alone] = talk.meant
  const isOther = alone && alone.of !== script && alone.likelihood > SURE && talk.sideShare < SURE
  if (writesDown(script) && isOther && !MENDS.test(text)) return asking(text)
  // 那帮我排下周 wants a plan, whatever was remembered for it.
  if (script.id === 'remember' && alone?.of.does === 'make' && alone.likelihood > SURE) return asking(text)
  // 周五也不行 is one more thing to remember.
  if (script.id === 'remember' && ALSO_NOT.test(text)) return asking(`记住${text.replace('也', '')}`)
  if (!MENDS.test(text)) return null
  if (script.id === 'log-strength' && /\d|[昨前]天|今[早天]/.test(text)) {
    talk.conversation.asked = `${before}，${text}`
    return whole(talk.conversation.asked)
  }
  const fact = script.id === 'remember' ? factMended(before, text) : null
  return fact ? whole(fact) : null
}

/** 你给我记的是几分, 那每公里要跑多少: of what he has written down or reckoned */
function noteAsked(conversation: Conversation, glance: Glance): Read | null {
  const mended = otherSideHurts(glance) ?? mendedInjury(conversation, glance)
  if (mended) return mended
  const toNote = injuryToNote(conversation, glance)
  if (toNote) return asking(toNote)
  const state = stateWished(conversation, glance)
  if (state) return state
  if (asksForMemory(conversation, glance)) return asking('你都记着什么')
  const say = askedOfNoted(conversation, glance) ?? askedOfAim(conversation, glance)
  const script = scriptWithId(conversation.topic ?? 'fallback')
  return say && { question: glance.question, side: { script, answers: [{ say }] }, isReadOut: true }
}

// ---- After a race ----

/** 那 310 呢 after what a race asks for: the same of another time */
function ofOtherTime(talk: Talk): Read | null {
  const { text, before, script, meant } = talk
  if ((tellsFigures(talk) && script.id !== 'now-able') || script.does) return null
  const isPassing = meant[0]?.of.id === 'halfway'
  const whole =
    withOtherTime(text, before) ??
    (isPassing ? ofTimeBefore(text, before) : null) ??
    (OF_PACING.includes(script.id) ? paceOfTime(text, before) : null)
  return whole ? asking(whole) : null
}

// ---- After a danger ----

/** Whatever is so surely about something else is heard after a danger, too. */
const SURELY_OTHER = 0.5

/**
 * 挂什么科, 现在好多了: of the danger itself, else of what holds after every one; 下次怎么防止 leans on it, all else is
 * heard by itself.
 */
export function readInDanger({ topic, asked: before }: Conversation, asked: string, stop: string): Read {
  const text = plain(asked)
  if (before && dangerOfBoth(before, text)) return asking(`${before} ${text}`)
  const danger = topic ? scriptWithId(topic) : null
  // 又肿了 is heard while somebody only waits for his doctor's leave, too.
  const worse =
    danger && !isUrgent(scriptWithId(stop)) && !isExpected(text, danger) ? worseSaid(text, danger) : null
  if (worse) return { question: text, side: { script: danger!, answers: [{ say: worse.say }] } }
  const leaning = leaningOf(text)
  for (const script of [danger?.stopsAll === stop ? danger : null, scriptWithId(stop)]) {
    const side = script && sideMeant(text, script)
    if (side && (side.isItsOwn || leaning * side.likelihood > 0.4))
      return { question: text, side: { script, answers: [{ say: side.of.say }] } }
  }
  const [alone] = scriptsMeant(text)
  const isAsked = questionsIn(text).length > 0
  const isOther = alone && (alone.of.does || alone.of.isAside || (isAsked && alone.likelihood > SURELY_OTHER))
  if (isOther || leaning < SURELY_OTHER) return asking(text)
  if (danger?.stopsAll !== stop) return { question: text, side: { script: scriptWithId(stop) } }
  // 没觉得难受, which says nothing by itself, changes nothing of it.
  const [first = ''] = danger.answers.at(-1)!.say
  return { question: text, side: { script: danger, answers: [{ say: [`还是那句：${first}`] }] } }
}

// ---- All of it ----

const SHORT = 6
const SURE = 0.5
const FAIRLY = 0.4
const CERTAIN = 0.9

/** 那明天呢 asks what becomes of that day, and for nothing else that is said of it: 会不会累 */
const ONLY_DAY = /^(那么?)?(明[天早晚]|后天|周[一二三四五六日天末])呢[？?]*$/

/** 那我走路去公司行吗 */
const SPARES_LEGS = /走路|快走|散步|骑车|游泳|椭圆机|练(上身|上肢|核心)|拉伸/

/** 那明天的长跑还能去吗 */
const SHORT_DAY = 12

const ABOUT_ONESELF = /^(可是?|但是?|不过)?我/
const isOfCondition = (script: Script) => script.matter === 'condition' || isUrgent(script)

/** 我有高血压, after how often to run fast: what holds for whoever has that comes before 跑满两个月就可以. */
const tellsCondition = (text: string, script: Script): boolean =>
  ABOUT_ONESELF.test(text) &&
  scriptsMeant(text)[0]?.of !== script &&
  !isExpected(text, script) &&
  likelihoodOf(text, isOfCondition) > FAIRLY

/** What the runner said before this, be it a question or not */
const lastSaid = ({ messages }: Conversation, asked: string): string =>
  plain(messages.filter(({ role, content }) => role === 'USER' && content !== asked).at(-1)?.content ?? '')

/** 是膝盖疼才减的 tells nothing new of the knee. */
const SAYS_WHY = /才(减|停|歇|休|少[跑练]|没[跑练])/

/** 那改成 310 吧, after 目标 305 是不是太高了 */
const setsGoal = (text: string, before: string): boolean =>
  before.includes('目标') &&
  /^(那就?|要不|还是|先)*(改|换|定|降|调)[成到为]?[\d:：]+(吧|好了|算了)?$/.test(text)

const LEANS = /^(那|比|可|但|不过|还是|算了|[写说记搞]?错了|不对|不是|[改换][成到]|挪到)|那[段趟]|呢[？?]*$/
/** How much each speaks for what was said before, measured on what runners asked next and on what they asked first */
const NEEDS = {
  always: 4.05,
  alone: -0.41,
  leaning: 0.55,
  leans: 3.34,
  length: -2.23,
  side: 0.26,
  expected: 4.45,
}

/** 离我最好成绩差多少, 比我 PB 慢多少 after a run or a race: how far that was from it */
const BESIDE_BEST =
  /^[那我]*(离|比|跟|和|距离?)我?的?(个人)?(最[好快佳](成绩)?|pb)的?(那[次场])?(还|[慢快差相])+了?(多少|几)/i

/** 比去年多还是少 is still of the climb that was talked of, 去年跑了多少 isn't. */
const SAYS_OF_WHAT = /[我跑练骑游睡]/

/** 我这周跑了多少, whatever was talked of before it */
function saysAll(text: string, alone: Meant<Script> | undefined, talkedOf: Script): boolean {
  if (!alone || alone.of.isAside) return false
  if (alone.of.tells === 'figures' && talkedOf.tells === 'figures' && !SAYS_OF_WHAT.test(text)) return false
  const side = sideMeant(text, talkedOf)
  const needed =
    NEEDS.always +
    NEEDS.alone * oddsOf(alone.likelihood) +
    NEEDS.leaning * oddsOf(leaningOf(text)) +
    NEEDS.length * Math.log(text.length) +
    NEEDS.side * oddsOf(side?.likelihood ?? 0) +
    (LEANS.test(text) ? NEEDS.leans : 0) +
    (side?.isItsOwn ? NEEDS.expected : 0)
  return needed < 0
}

/** 那周三让她跑多少 after 林越膝盖怎么样, and 他不高兴咋办, lean on whoever was talked of. */
const speaksOfThem = (text: string, { before, ...own }: Glance & { before: string }): boolean =>
  /^(那|要是|万一|如果|可是?|但是?)*[他她](?!们)/.test(text) ||
  (/[他她](?!们)/.test(text) && matesNamed({ ...own, question: before }).length > 0)

/** 我能追上他吗, which hangs on who of them is faster */
const CATCHES_UP = /我.{0,6}([追赶]得?上|超过)[他她](?!们)/

/** 他明天跑吗, after one's own day, is still of the teammate who was talked of before that. */
function ofMateBefore(text: string, { messages }: Conversation, own: Glance, script: Script): string | null {
  const isOfPlan = /^那?[他她](?!们|说)/.test(text) && script.tells?.startsWith('planned')
  if (!isOfPlan && !CATCHES_UP.test(text)) return null
  const said = messages.filter(({ role }) => role === 'USER').slice(-4)
  const named = said.flatMap(({ content }) => matesNamed({ ...own, question: plain(content ?? '') })).at(-1)
  if (!named) return isOfPlan ? text : null
  return text.replace(isOfPlan ? /^那?[他她]/ : /[他她]/, named.name)
}

/** 那还是别挪了 直接不要了吧: only the last of it still counts. */
const TAKES_BACK =
  /^.{0,5}[别不][挪改换动]了?[啊吧]?[\s，,]+(?=(直接|干脆|索性|还是|就|把)*(不要|删|取消|拿掉|去掉|不跑))/

const NAMES_BODY = /[疼痛肿伤麻]|小腿|膝|脚踝|跟腱|大腿|腰|胯|停练|复查|恢复跑/

/** 我五公里最快多少 and 上次比赛跑了多少 ask for no time that was talked of before. */
const OF_ANY_TIME = /^(我.{0,10}(最[快长远好高多]|跑过|以前|上[次场])|上[次场].{3,}|最[远长]一次跑).*(?<!呢)$/

/** 留哪三次啊, of what he has just drafted */
const ASKS_WHICH = /^(那|都|是)*(留|剩|减|删|去掉|拿掉|动|改)下?的?了?是?哪/

const namesRun = (text: string, today: DateKey) => /上[次场]/.test(text) || periodsIn(text, today).length > 0

/** 这段时间跑了多少 after how long it has been sore */
const sinceHurt = (text: string, topic: string | null): string =>
  topic === 'own-injuries' ? text.replace(/这(段时间|[几些]天)(?=.*[跑练])/, '受伤以后') : text

/** As it is meant where it stands; the app's own buttons say all of it. */
export function readInTalk(conversation: Conversation, { question: asked, ...own }: Glance): Read {
  const { asked: before, topic } = conversation
  const typed = { ...own, question: sinceHurt(plain(asked), topic) }
  const freeing = freesPlainly(typed.question)
  if (freeing) return asking(freeing)
  const byHeart = knownByHeart(asked)
  // 为什么 after a figure asks for its reason.
  const isOfFigure =
    (topic === 'own-figures' &&
      (isKnownWording(typed.question) || isExpected(typed.question, scriptWithId(topic)))) ||
    // 跑得好吗 after a race is of that race, 组间歇多久 of no run, and 今天跑得怎么样 names its own.
    (topic !== null &&
      tellsRuns(topic) &&
      !(byHeart && namesRun(typed.question, own.today)) &&
      (!byHeart || tellsRuns(byHeart.id)) &&
      leaningOf(typed.question) > SURE &&
      runSideIn(typed.question, own.today) !== null)
  const assent = assentTold(conversation, typed)
  if (assent && topic)
    return { question: asked, side: { script: scriptWithId(topic), answers: [{ say: assent }] } }
  const ofWritten = ofRun(conversation, typed)
  if (ofWritten) return ofWritten
  const race = raceMended(conversation, typed) ?? raceInParts(conversation, typed)
  if (race) return asking(race)
  // 今天还跑吗, after yesterday's run was written down, asks nothing of that.
  const isWritten = topic !== null && writesDown(scriptWithId(topic))
  if (isWritten && asksToGo({ question: typed.question })) return asking(typed.question)
  const ofNoted = noteAsked(conversation, typed)
  if (ofNoted) return ofNoted
  const hurt = ofHurt(conversation, typed)
  if (hurt) return hurt
  // 明天跑啥, of somebody for whom a first week is drafted, whatever was talked of since
  const asksOfPlan = scriptsMeant(typed.question)[0]?.of.tells?.startsWith('planned')
  const ofWeek = asksOfPlan ? askedOfWeek(conversation, typed) : null
  if (ofWeek) return { question: asked, side: ofWeek }
  // 不想跑 after 周五有坡跑吗 is of that day.
  // So is 组间休息几分钟.
  const isOfPlan =
    topic &&
    (asked.length < SHORT || REST.test(asked)) &&
    (scriptWithId(topic).tells?.startsWith('planned') ||
      (REST.test(asked) && changesPlan(scriptWithId(topic))))
  if (byHeart && !isOfFigure && !isOfPlan) return asking(asked)
  const isOfChange = topic !== null && changesPlan(scriptWithId(topic))
  const said = isOfChange ? sinceDone(typed.question).replace(TAKES_BACK, '') : typed.question
  // 有点少吧 after a figure asks whether it is little.
  const isBesideBest = topic !== null && tellsRuns(topic) && BESIDE_BEST.test(said)
  const text = isBesideBest
    ? '离我最好成绩差多少'
    : ((tellsAmounts(topic) ? verdictSaid(said) : null) ?? said)
  const glance = { ...own, question: text }
  const meant = scriptsMeant(nameless(glance))
  const [alone] = meant
  // 右膝彻底好了 says all of itself.
  const isAwaited = topic !== null && isExpected(text, scriptWithId(topic))
  const tellsCourse =
    courseOf(text) !== null &&
    placeNamed(text) !== null &&
    !/^[他她]/.test(text) &&
    !NAMED.ofSomeoneElse.test(text) &&
    !SAYS_WHY.test(text) &&
    !isAwaited
  // So does 记住我不喝牛奶.
  const isDone =
    alone &&
    alone.likelihood > SURE &&
    alone.of.id === 'remember' &&
    !(topic && isExpected(text, scriptWithId(topic)))
  if (!before || !topic || tellsCourse || isDone) return asking(text)
  const swapped =
    forSomeOfTeam(conversation, glance) ??
    takenUp(conversation, glance) ??
    goneInstead(conversation, glance) ??
    insteadOfThere(conversation, glance) ??
    tiredByDraft(conversation, glance) ??
    dayAfterDraft(conversation, glance) ??
    leftOnDay(conversation, glance) ??
    ofKeptDay(conversation, glance) ??
    eachWeekToo(conversation, glance) ??
    offerTaken(conversation, glance) ??
    swapOfBoth(conversation, glance) ??
    firstBack(conversation, glance) ??
    everSoLong(conversation, glance) ??
    toDayBeside(conversation, glance) ??
    ofDraftedDay(conversation, glance) ??
    chosenInstead(conversation, glance)
  if (swapped) return swapped
  // No goal of the asking one's
  const theirPace =
    topic === 'pace-a-friend'
      ? paceOfTime(text, before)
      : topic === 'their-goal'
        ? paceForAim(text, before)
        : null
  if (theirPace) return asking(theirPace)
  const ofMeeting = ofSameSession(before, scriptWithId(topic), glance, alone?.of)
  if (ofMeeting) return ofMeeting
  // 28太长了 砍到20, after a draft, changes that.
  // So does 这个太硬了 换成慢跑吧, after what stands on a day.
  const isOfThatDay =
    scriptWithId(topic).tells?.startsWith('planned') === true &&
    OF_SESSIONS.includes(changeAsked(text)) &&
    !namesSession(glance)
  // 初三开始再跑 changes what was just drafted, where nothing else is surely meant.
  const isNextWish =
    changesPlan(scriptWithId(topic)) &&
    conversation.wishes.length > 0 &&
    ((alone?.likelihood ?? 0) < SURE || mendsWish(text)) &&
    wishesNext(glance, conversation.wishes)?.length
  const mayGoOn =
    isOfThatDay ||
    isNextWish ||
    (changesPlan(scriptWithId(topic)) && ASKS_WHICH.test(text)) ||
    isBesideBest ||
    asksMoreOf(topic, text) ||
    (topic === 'now-able' && setsGoal(text, before)) ||
    (alone?.of.does && scriptWithId(topic).does) ||
    isExpected(text, scriptWithId(topic))
  // 第一次破是哪年, after what it takes to run below three hours, names no time of its own.
  const isOfSameFigures =
    alone?.of.tells === 'figures' &&
    (topic === 'now-able' || scriptWithId(topic).tells !== undefined) &&
    !periodsIn(text, own.today).length
  // 半程几点几分过 is of the time that was talked of.
  const isOfPassing = alone?.of.id === 'halfway'
  const ofLife = isNextWish ? null : ofTelling(conversation, glance, alone)
  if (ofLife) return ofLife
  // 我小腿什么时候能好, after a team's session, is of the calf.
  const isOfOwnBody =
    alone?.of.isOfBody &&
    !scriptWithId(topic).isOfBody &&
    NAMES_BODY.test(text) &&
    !LEANS.test(text) &&
    !isAwaited
  const isOfAnyTime =
    alone?.of.tells === 'figures' &&
    alone.likelihood > SURE &&
    OF_ANY_TIME.test(text) &&
    !isAwaited &&
    !asksMoreOf(topic, text)
  // 明天跑啥 asks for what stands there, whatever else may be said of that day.
  const isOfDayAhead =
    alone?.of.tells?.startsWith('planned') === true &&
    alone.likelihood > CERTAIN &&
    !LEANS.test(text) &&
    periodsIn(text, own.today, 'future').length > 0
  if (isOfOwnBody || isOfAnyTime || isOfDayAhead) return asking(text)
  const isOfThem = speaksOfThem(text, { ...glance, before })
  if (!mayGoOn && !isOfSameFigures && !isOfPassing && !isOfThem && saysAll(text, alone, scriptWithId(topic)))
    return asking(text)

  const script = scriptWithId(topic)
  const ofMate = ofMateBefore(text, conversation, glance, script)
  if (ofMate) return asking(ofMate)
  if (tellsCondition(text, script)) return asking(text)
  const both = scriptsMeant(`${before} ${text}`)
  const ofBoth = both[0]?.of
  // 按下去有一个点特别疼 is one together with what was said before it,
  const isOneTogether =
    ofBoth && isUrgent(ofBoth) && ofBoth !== script && meant.some(({ of }) => of === ofBoth)
  if (isOneTogether) return asking(`${before} ${text}`)
  const saidLast = lastSaid(conversation, asked)
  const earlier = [before, saidLast].find((one) => dangerOfBoth(one, text))
  if (earlier) return asking(`${earlier} ${text}`)
  // and 走路都 120 了 sounds like one only where nothing was; 走路不疼 never is, nor 心慌怎么办 where he expects it, after
  // coffee. What is only like one, and leans on what was said, must be one together with that: 吃饭呢
  const isPlain = alone && (alone.likelihood > CERTAIN || (alone.likelihood > SURE && leaningOf(text) < SURE))
  const isDanger =
    alone &&
    isUrgent(alone.of) &&
    !/不(怎么|咋|太)?[疼痛]/.test(text) &&
    !isExpected(text, script) &&
    (isPlain || isUrgent(ofBoth ?? alone.of))
  if (isDanger) return asking(text)
  // 醒了，想自己开车回去 is still of whoever collapsed.
  const isStillDanger = isUrgent(script) && both[0]?.of === script && (alone?.likelihood ?? 0) < SURE
  // What was only explained is asked about like the thing itself.
  const isOfAche = own.complaint?.site && script.sameAs === 'session-talk'
  const thing =
    script.tells === 'notion'
      ? thingNamed(before)
      : isOfAche
        ? { more: scriptWithId('pain').more ?? [] }
        : null
  const isSlim = situations.slim!(glance) || situations.slimTold!({ ...glance, question: before })
  const sided = isSlim ? forSlim(script) : script
  const answer = lastAnswer(conversation)
  const ofThing = thing ? withSides(sided, thing.more) : withFact(withFigures(sided), `${before} ${answer}`)
  // 陈一鸣能来跟着走走吗 is asked like 朋友能来跟着走走吗.
  const isOfMate = matesNamed(glance).length > 0
  const meantSide = sideMeant(isOfMate ? nameless(glance).replaceAll('某人', '朋友') : text, ofThing)
  const isOtherThing =
    ONLY_DAY.test(text) && meantSide && !meantSide.isItsOwn && meantSide.of.side !== 'tomorrow'
  const isNotForThem = meantSide && situations.stopped!(glance) && isForRunners(meantSide.of)
  const side = isOtherThing || isNotForThem ? null : meantSide
  // 就 10 分钟 is still running for whoever mustn't.
  const [spared] = (text.length < SHORT_DAY && SPARES_LEGS.exec(text)) || []
  const isHurt = own.complaint?.site || situations.stopped!(glance)
  if (spared && isHurt && script.tells?.startsWith('planned') && !side?.isItsOwn)
    return asking(`受伤了能${spared}吗`)
  if (
    isNotForThem &&
    (script.tells?.startsWith('planned') || script.matter === 'hurt') &&
    !(alone && isUrgent(alone.of))
  )
    return { question: text, side: { script, answers: [{ say: [stopInWords(glance)] }] } }
  // A doctor has looked: what comes next is no longer of the danger. Of somebody else nothing is known.
  const isOver = script.stopsAll && !own.complaint?.stop && !NAMED.ofSomeoneElse.test(before)
  if (isOver && alone && alone.likelihood > SURE && !side?.isItsOwn) return asking(text)
  const leaning = side?.isItsOwn || isStillDanger || isOnlyPart(text, own.today) ? 1 : leaningOf(text)
  const sideShare = leaning * (side?.likelihood ?? 0)
  const talk: Talk = {
    conversation,
    glance,
    text,
    before,
    script,
    answer,
    meant,
    both,
    leaning,
    side,
    sideShare,
  }
  const [time] = periodsIn(text, own.today)
  const sinceThen = time ? datedSince(before, answer, text.slice(time.at, time.end)) : null
  if (sinceThen) return asking(sinceThen)
  // 比昨天更疼了 is of what ails somebody, even if something else was asked in between.
  const ailment =
    [script, ...conversation.formerTopics.map(scriptWithId)].find(isAilment) ??
    (own.complaint?.site ? scriptWithId('pain') : undefined)
  const worse = side?.isItsOwn || !ailment ? null : worseSaid(text, ailment)
  if (worse) return { question: text, side: { script: ailment!, answers: [{ say: worse.say }] } }
  const measured = answerMeasured(glance, script.answers)
  if (measured) return { question: text, side: { script, answers: [{ say: measured.say }] } }
  // 明天呢, after what keeps somebody from running
  const left = text.length < SHORT_DAY && leavesOf({ ...own, question: before }, script)
  const ofDay = left ? verdictOn(glance, left) : null
  if (ofDay) return { question: text, side: { script, answers: [{ say: [ofDay] }] } }
  // 那明天还照跑吗, after a figure or an ache, is of what stands on that day.
  const isOfDay =
    (script.tells || script.isOfBody) &&
    !isUrgent(script) &&
    // 周四的课她能跑吗 is of somebody else's day.
    !/(?<!其|吉)[他她]/.test(text) &&
    alone?.of.id === 'whether-ahead' &&
    alone.likelihood > SURE &&
    periodsIn(text, own.today, 'future').length > 0
  if (isOfDay && !side?.isItsOwn && side?.of.side !== 'tomorrow') return asking(text)
  // 周日长距离多少公里, after tomorrow's session, is of that one.
  const isOfOtherDay =
    script.tells?.startsWith('planned') === true &&
    !side?.isItsOwn &&
    namesSession(glance) &&
    periodsIn(text, own.today, 'future').length > 0 &&
    alone?.of.tells?.startsWith('planned') === true &&
    alone.likelihood > SURE
  if (isOfOtherDay) return asking(text)
  // 那还是 3 小时 15 吧, after 会不会太保守
  // So is 那改成 310 吧, after whether the goal is too high.
  const isOfGoal =
    topic === 'now-able' &&
    ((conversation.formerTopics[0] === 'goal' && GOES_BACK.test(text)) || setsGoal(text, before))
  const goal =
    enteredInFull(text, before, own.today) ??
    goalInFull(text, isOfGoal ? scriptWithId('goal') : script, changeAsked(text), before, own.today)
  // 算了不加, when something else has been talked of since the draft
  const isDrafted = draftBefore(conversation, own.world) !== null
  const isKept = !goal && isDrafted && alone?.of.does === 'keep' && !script.does
  if (isKept && alone.likelihood > 0.9) return asking(text)
  // 算了今天做
  if (isKept && text.startsWith('算了')) return asking('算了不改了')
  if (!script.does && !isUrgent(script) && /^(那|好吧?|算了|就|[，,\s])*不补了[吧啊]?$/.test(text))
    return { question: text, side: { script, answers: [{ say: ['好，不补，接着跑下一堂。'] }] } }
  if (!goal && SAYS_DROP.test(text) && !isUrgent(script) && isWaiting(conversation, own.world))
    return asking('算了不改了')
  const read = goal
    ? asking(goal)
    : (ofRecord(talk) ??
      ofWeeks(talk) ??
      ofNotice(talk) ??
      ofOtherTime(talk) ??
      ofOtherSession(talk) ??
      ofTeamDraft(talk) ??
      ofDraft(talk))
  if (read) return read

  // 他非要跑怎么办 asks for another side of what was just said of him; after a danger what only looks like another
  // matter may still be of it.
  // 陈一鸣为什么不来 names the one it is about, whatever side it looks like.
  const isSide = (!isOfMate || side?.isItsOwn) && sideShare > (isUrgent(script) ? 0.2 : 0.5)
  const ofOther = isSide ? null : aboutOther(glance, before, answer)
  if (ofOther) return asking(ofOther)

  // 跑多久, of what was just drafted
  const isOfDraft = script.does && alone?.of.tells?.startsWith('planned') && text.length < SHORT
  const standing = isOfDraft ? 0 : standingOf(talk)
  const fact = ofFact(talk)
  if (fact) return fact
  const figure = ofFigure(talk, standing)
  if (figure) return figure
  return goingOn(talk, Boolean(isOfDraft))
}
