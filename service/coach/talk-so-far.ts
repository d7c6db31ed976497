import type { Glance } from '../figures/glance.ts'
import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { periodsIn, withoutPeriods } from '../figures/periods.ts'
import { clockNamed, raceNamed, timeNamed } from '../figures/question.ts'
import { dayText, spaced } from '../figures/words.ts'
import { leavesOf } from './answers.ts'
import { likelihoodOf, scriptsMeant, dangerOfBoth, questionsIn } from './choosing.ts'
import { lastAnswer, type Conversation } from './conversation.ts'
import { assentTold, becameOf, draftBefore, isApplied, isWaiting } from './draft-before.ts'
import { situations } from './figures.ts'
import { askedOfWeek, changesWeek } from './first-week.ts'
import { asking, goingOn, standingOf, type Read, type Talk } from './going-on.ts'
import { goalInFull } from './goal-cards.ts'
import { courseOf, NAMED, placeNamed } from './reading/body.ts'
import { changeAsked, ofWish, type Wish } from './reading/change.ts'
import { answerMeasured } from './reading/everyday.ts'
import { timeTold } from './reading/figure-times.ts'
import { figureIn } from './reading/figure.ts'
import { distanceIn } from './reading/figure-parts.ts'
import { isKnownWording, turnsMeant } from './reading/figure-turn.ts'
import type { Turn } from './reading/figure-asked.ts'
import { figureGoingOn, isOnlyPart, resultTold } from './reading/figure-follow-up.ts'
import { isExpected, leaningOf, sideMeant, worseSaid } from './reading/following.ts'
import { ofTimeBefore, withOtherTime, paceOfTime } from './reading/other-time.ts'
import { isOnlyParts } from './reading/next-said.ts'
import { plain } from './reading/plain.ts'
import { stopInWords, verdictOn } from './own-day.ts'
import { daysTold } from './reading/week-wish.ts'
import {
  isAilment,
  forSlim,
  isForRunners,
  isUrgent,
  knownByHeart,
  scriptWithId,
  thingNamed,
  withSides,
  type Script,
} from './scripts.ts'
import { distanceText } from './told/amounts.ts'
import { currentOf } from './told/beside.ts'
import { figuresTold } from './told/records.ts'
import { figuresOfThat, runGoingOn, runTold } from './told/one-run.ts'
import { ownTellers } from './told/own.ts'
import { ownRecords } from './told/runs.ts'
import { asksToMakeUp, changeFigures, changesWished, clashInWords } from './plan-changes.ts'
import { amountAlone, isOnlyAmount, MENDS, tellsExercises } from './record-cards.ts'
import { aboutOther, matesNamed, nameless } from './told/who.ts'
import { weekWithMore } from './week-with-more.ts'
import { inFull } from './reading/follow-up.ts'
import { givesUp, OF_SESSIONS, wishesNext } from './next-wishes.ts'
import { askedOfSession, daysTalkedOf, REST, sessionsTalkedOf } from './talked-session.ts'
import { daysMeant, namesSession } from './which-session.ts'
import { changesPlan } from './wishes.ts'

/** How a question is meant in its conversation */

// ---- After a plan ----

const GOES_BACK = /^(那么?|算了|嗯+|好吧?)*[，,\s]*(还是|就|改成?|换成?|太|[短长少多]一?点|再[短长少多])/

/** 周末有一天得带娃 leaves open which; the next word says it. */
const ONE_OF_TWO = /周末.{0,3}一天/

/** 周一别排, of the weeks that he is just planning */
function ofWeeks({ conversation, glance, text, before, script }: Talk): Read | null {
  const ofWeek = askedOfWeek(conversation, glance)
  if (ofWeek) return { question: text, side: ofWeek }
  if (script.id !== 'make-plan' || !changesWeek(text) || !daysTold(text)) return null
  if (ONE_OF_TWO.test(text)) {
    conversation.asked = `${before}，周末一天没空`
    const say = ['周六还是周日没空？', '长距离放另一天，说一声我就照着排。']
    return { question: text, side: { script, answers: [{ say }] } }
  }
  const [day] = /周[六日天]/.exec(text) ?? []
  const known = day ? before.replace('周末一天没空', `${day}没空`) : before
  conversation.asked = known === before ? `${before}，${text}` : known
  return { question: conversation.asked, side: { script } }
}

/** 改成 14 吧, after 明天是 28 公里 */
const TO_AMOUNT = /^(那|就|改成?|只|跑)+\d+(公里)?[吧行就好了\s]*$|^\d+(公里|组|分钟)(就[行好够]|吧)了?$/

/** So many sessions one can mean without naming them. */
const FEW = 2

/** What was wanted so far; of a session that was only talked of it is still open what. */
function wishesBefore({ conversation, glance, text, before, answer, script }: Talk): readonly Wish[] {
  const { wishes } = conversation
  // 那要跑多久, and then 还是 24 吧: of the draft before it; 去掉哪天好, and then 周二吧
  const isOfPlan = script.tells?.startsWith('planned')
  const isChoice =
    isOfPlan && /哪[天个堂次节]|多[远少久长快]|几/.test(before) && isOnlyParts(text, glance.today)
  // 那晚上, after 起不来怎么办 in between
  const isPart = !script.tells && isOnlyParts(text, glance.today)
  const isStillWished =
    wishes.length > 0 && (isChoice || isPart || GOES_BACK.test(text) || TO_AMOUNT.test(text))
  if ((changesPlan(script) || isStillWished) && !isApplied(conversation, glance)) return wishes
  // 十点跑, after 明天不想早起; 那我那节改慢跑好了
  const isSaidOut = isOnlyParts(text, glance.today) && (clockNamed(text) !== null || /[改换]/.test(text))
  const isWish = OF_SESSIONS.includes(changeAsked(text)) || TO_AMOUNT.test(text) || givesUp(text) || isSaidOut
  if (!isWish) return []
  if (namesSession(glance)) return []
  const of =
    script.does === 'keep'
      ? wishes.flatMap((wish) => wish.of)
      : sessionsTalkedOf({ before, answer, text }, glance).map(({ session }) => session.plan.id)
  // 那就不跑了, after a whole week was talked of, takes out nothing by the way.
  const isVague = givesUp(text) && of.length > FEW
  return of.length && !isVague ? [{ does: 'open', of, how: [''] }] : []
}

/** 再往后呢 wants nothing moved. */
const GOES_ON = /(往后|后面|下一?[个次堂节])呢[？?]*$/
/** 周五行不, after 哪天晚上没课 */
const ASKS_WHETHER = /[行可能]以?[不吗么]?行?|[早晚]上|[中下]午|有空|没空|怎么样|[呢吗嘛吧啊呀那也？?\s]/g

const SO_ALREADY = ['行，草案里就是这么排的。', '[做：点上面的「应用」]，没点之前课表不动。']
/** 周一早上跑行不, of what has just been drafted for that morning */
function isSameMove(glance: Glance, known: readonly Wish[], wishes: readonly Wish[]): boolean {
  const [[before, more], [after, another]] = [known, wishes]
  if (!before || !after || more || another || before.does !== after.does) return false
  const toldOf = (wish: Wish) => changeFigures(ofWish(glance, wish)).told
  return before.to === after.to && toldOf(before) !== null && toldOf(before) === toldOf(after)
}

/** 那周四补上行不, where that is next to another hard day: he says so and drafts nothing. */
function unwiseMove(glance: Glance, wishes: readonly Wish[]): Read | null {
  const isMove = wishes.length > 0 && wishes.every(({ does }) => does === 'move')
  const days = changesWished(glance, wishes)
  // 周四补一堂行吗, of several that are left out
  if (isMove && !days.length && /补/.test(glance.question) && asksToMakeUp(glance)) {
    const script = scriptWithId('clear-days')
    const { say } = script.more!.find(({ side }) => side === 'make-up')!
    return { question: glance.question, side: { script, answers: [{ say }] } }
  }
  if (!isMove || !asksToMakeUp(glance) || !clashInWords(glance, days)) return null
  const script = scriptWithId('move-session')
  const answers = script.answers.filter(({ when }) => when?.includes('asksToMakeUp'))
  return { question: glance.question, side: { script, answers }, wishes }
}

/** What is said to a draft, or to a session that was talked of */
const ONLY_GOES = /^(那|就|帮我|给我)*(挪|改|换|调|移|放)[到成去]?(吧|行吗|行不行|可以吗|好了)?$/

const ONLY_LESS = /^(那|就|能不能)*(短|少|轻|减|缩短?)[跑练]?一?[点些]儿?(吧|呗|行吗|行不行?|可以吗)?$/

/** 挪到周三 or 太长了 短一点 after 周二练什么, whatever else is like it */
function wishOfThat({ glance, text, before, script, answer }: Talk): Read | null {
  if (script.sameAs !== 'session-talk' || script.does) return null
  const { today } = glance
  const goes = ONLY_GOES.test(withoutPeriods(text, today)) && periodsIn(text, today, 'future').length === 1
  const last = text.split(/[\s，,。]+/).at(-1) ?? ''
  const wish = goes ? text : ONLY_LESS.test(last) ? last : null
  const days = wish ? daysTalkedOf(before, answer, glance) : []
  return wish && days.length === 1
    ? asking(`把${dayText(days[0]!, today)}的课${wish.replace(/^那?就?/, '')}`)
    : null
}

const ASKS_TO_RUN = /^[^\s，,]{2,9}还(能|要|用)?[跑练去][吗么不]/
const SAYS_DROP = /^(那|嗯+|哦+|好吧?|还是|就|太麻烦了?)*(算了|不改了|不动了|不换了|不挪了)[吧啊啦]*$/

/** Where they will stand */
const daysWished = (glance: Glance, wishes: readonly Wish[]): readonly DateKey[] => {
  const goals = wishes.flatMap(({ does, to }) => (does === 'move' && to ? to : []))
  return goals.length ? goals : daysMeant({ ...glance, wishes })
}

/** 那挪到周二, where it stands already: what else was wanted of it stays. */
function standsThere(glance: Glance, known: readonly Wish[]): Read | null {
  const [only, another] = known
  const [day, more] = periodsIn(glance.question, glance.today, 'future')
  if (!only || another || !day || more || ['move', 'add', 'swap'].includes(only.does)) return null
  if (!/[挪换改移调放]到/.test(glance.question) || isOnlyParts(glance.question, glance.today) === false)
    return null
  const days = daysMeant({ ...glance, wishes: known })
  if (days.length !== 1 || days[0] !== day.from) return null
  const say = [`它本来就在${dayText(day.from, glance.today)}，不用挪。`, '想换到别的日子，说一声哪天。']
  return { question: glance.question, side: { script: scriptWithId('move-session'), answers: [{ say }] } }
}

const OTHER_SPORT =
  /^(那|我|去|就|能|可以|换成?|改成?|不跑步?)*(游泳|骑车|骑行|单车|椭圆机?|瑜伽|快走|走路|散步|力量|划船)(呢|行|可以|能|总行|[吗吧不]|$)/

/** 那游泳呢, of whoever mustn't run: whether that is possible */
function insteadOfRunning({ glance, text, script }: Talk): Read | null {
  const isOfRunning = script.tells?.startsWith('planned') || script.id === 'while-stopped'
  const [, , sport] = (isOfRunning && situations.stopped!(glance) && OTHER_SPORT.exec(text)) || []
  return sport ? asking(`明天能${sport}吗`) : null
}

function ofDraft(talk: Talk): Read | null {
  const { conversation, glance, text, before, script, answer, sideShare } = talk
  const { today } = glance
  // 下周一能跑了吧 has its own answer for whoever mustn't, whatever was talked of.
  const asksToRun =
    /(能|可以)慢?跑步?了?[吗吧么不]/.test(text) && periodsIn(text, glance.today, 'future').length > 0
  if (asksToRun && situations.stopped!(glance)) return asking(text)
  const sport = insteadOfRunning(talk)
  if (sport) return sport
  const became = becameOf(conversation, glance)
  if (became) return { question: text, side: { script, answers: [{ say: became }] } }
  const wished = wishOfThat(talk)
  if (wished) return wished
  // 那还有必要跑吗 after a race that was talked of asks for that, and for no session of the day that it named.
  // 长跑也减吗 asks what the draft does.
  const wants = GOES_ON.test(text) ? null : changeAsked(text)
  const asksOnly = wants === null || /也(减|少|轻|短)(了|一?点)?[吗么？?]*$/.test(text)
  // 配速呢 is reckoned for the day that the draft is about.
  const isReckoned = talk.side?.of.say[0]?.startsWith('{session.')
  const isSide = script.does ? sideShare > 0.7 && asksOnly && !isReckoned : sideShare > 0.5
  // 配速呢 after 周三我跟哪组 is of the team's session.
  const isOfTeam = /^(team|mate|ownGroup)/.test(script.tells ?? '') && wants === null
  // 几个小时 after the shortest night is of that night, and of no session.
  const isOfFact = FACTS[script.id] !== undefined && wants === null
  // 再短一点 after a notice shortens no session.
  const isWriting = script.id.startsWith('write-')
  // 那周一还跑吗 asks of another day.
  const isOfSessions = script.does !== undefined || script.tells?.startsWith('planned')
  if (isOfSessions && ASKS_TO_RUN.test(text) && periodsIn(text, today, 'future').length) return asking(text)
  const known = wishesBefore(talk)
  const restOf = (days: readonly DateKey[]) => askedOfSession(text, { before: '', days }, glance)
  const rest =
    isOfSessions && REST.test(text)
      ? restOf(known.length ? daysWished(glance, known) : daysTalkedOf(before, answer, glance))
      : null
  if (rest) return asking(rest)
  // 骑一个小时 says what it shall be, whatever side it is like.
  const isSaidOut = known.length > 0 && isOnlyParts(text, today)
  if (tellsFigures(talk) || (isSide && !isSaidOut) || isOfTeam || isOfFact || isWriting) return null
  const stands = standsThere(glance, known)
  if (stands) return stands
  const wishes = known.length ? wishesNext(glance, known) : null
  if (
    wishes &&
    /行|可以|[吗么呢]$/.test(text) &&
    isOnlyParts(text.replace(/[吗么呢？?]+$/, ''), today) &&
    isSameMove(glance, known, wishes)
  )
    return { question: text, side: { script, answers: [{ say: SO_ALREADY }] } }
  const unwise = wishes && unwiseMove(glance, wishes)
  if (unwise) return unwise
  if (wishes) return wishes.length ? { question: text, side: null, wishes } : asking('算了不改了')
  // 减多少 wants no draft.
  const isDraft = changesPlan(script)
  if (isDraft && /什么|多少|哪|怎么(?!办)/.test(text) && !/配速|心率/.test(text)) return null
  const [day] = periodsIn(text, today, 'future')
  const isOnlyDay = day && !withoutPeriods(text, today).replaceAll(ASKS_WHETHER, '')
  if (isOnlyDay && isDraft && text.endsWith('呢')) return asking(text)
  if (isOnlyDay && !isDraft)
    return asking(
      GOES_ON.test(before)
        ? text
        : inFull(`${text.slice(day.at, day.end)}呢`, { question: before, answer }, today),
    )
  // 那周一歇了 says all of it.
  const isWhole = namesSession(glance) || (wants === 'move' && day !== undefined)
  if (!isDraft && OF_SESSIONS.includes(wants) && isWhole) return asking(text)
  // 游多久 is of that sport, whatever is planned.
  if (/^(那|要|得|该|快)*[骑游走](多[久长远]|几|步)/.test(text)) return null
  // 行李带什么, after 后天比赛: that day is the race's, and no session's.
  if (script.matter === 'race') return null
  // Of what was taken out nothing is worth telling any more.
  if (wants || namesSession(glance) || script.does === 'free') return null
  // 每个多快, after 400 米间歇跑几个, is of intervals, not of the next planned ones.
  const isGeneral =
    !script.tells && !script.does && !script.sameAs && !periodsIn(before, today, 'future').length
  if (isGeneral) return null
  // 今天就散散步, in advice on a full stomach, speaks of no session.
  const told = script.tells || script.does || script.leaves ? answer : ''
  const days = isDraft && known.length ? daysWished(glance, known) : daysTalkedOf(before, told, glance)
  // What was 周三的坡跑 is something else by now.
  const whole = askedOfSession(text, { before: isDraft ? '' : before, days }, glance)
  return whole ? asking(whole) : null
}

/** 九点吧, 改成八公里, of the team's session that he has just drafted: he drafts it anew. */
function ofTeamDraft({ conversation, glance, text, before, script, sideShare }: Talk): Read | null {
  if (script.id !== 'team-add' || sideShare > SURE || !isOnlyParts(text, glance.today)) return null
  // What is named first counts.
  conversation.asked = `${text}，${before}`
  return { question: conversation.asked, side: { script } }
}

// ---- After what he wrote down ----

const WEEKDAY = /周[一二三四五六日天]/

/** 写错了 是 30 分, 改成周四: what he has just written down, as it should be */
function ofRecord({ glance, text, before, script }: Talk): Read | null {
  const whole = (question: string) => ({ question, side: { script } })
  // 大概 50 分钟 belongs to the run that he has written down.
  if (script.id === 'log-activity' && isOnlyAmount(glance))
    return whole(`${before}，改成${amountAlone(text)}`)
  if (script.id === 'log-strength' && tellsExercises(glance)) return whole(`${before}，${text}`)
  if (!MENDS.test(text)) return null
  if (script.id === 'log-activity' && /\d|[昨前]天|今[早天]|周./.test(text))
    return whole(`${before}，${text}`)
  const [day] = WEEKDAY.exec(text) ?? []
  const [wrong] = WEEKDAY.exec(before) ?? []
  return script.id === 'remember' && day && wrong && day !== wrong
    ? whole(`${before.replace(/，不是周.$/, '').replace(wrong, day)}，不是${wrong}`)
    : null
}

// ---- After a figure ----

/** Their answers are figures, and what follows may ask for another one. */
const TELLS_FIGURES = new Set([
  'own-figures',
  'planned-missing',
  'month',
  'year',
  'last-week',
  'this-week',
  'last-run',
  'last-race',
  'reps',
  'own-run',
  'vs-plan',
  'own-best-rep',
  'own-over-time',
  'own-felt-hard',
  'own-felt-easy',
  'own-felt-pain',
  'own-cut-short',
])
const RESULTS = new Set<Turn>(['best', 'race', 'most', 'faster'])

/** 那上周呢, 哪天, 平均呢 after a figure: null where it asks for something else */
function figureNext({ conversation, glance, before: from }: Talk): Read | null {
  const { figure } = conversation
  const { question, today } = glance
  const known = figure?.from === from ? figure : null
  const answer = lastAnswer(conversation)
  const ofRun = conversation.topic === 'own-run' ? figuresOfThat({ question: from, answer }, glance) : null
  const before = known?.asked ?? ofRun ?? figureIn(from, today)
  if (!before) return null
  const [whole, former] = [known?.whole ?? before, known?.former ?? null]
  // 那按这个配速全马多少
  const [pace] = /\d:\d\d(?=\/公里)/.exec(answer) ?? []
  if (pace && /[按照]这个(配速|速度)/.test(question))
    return asking(question.replace(/这个(配速|速度)/, `${pace}配速`))
  const asked = figureGoingOn(question, { asked: before, whole, former, answer }, today)
  if (!asked) return null
  const result =
    asked.turn === 'judge' && asked.measure === 'km' && RESULTS.has(before.turn) && resultTold(answer)
  if (result) return asking(`${result} ${question}`)
  // What is usual is that of these weeks: 低了吗 after 去年呢 compares with them.
  const isUsual = before.turn === 'each' || before.measure === 'heart' || before.measure === 'pace'
  const then = before.periods[0] ?? (isUsual ? currentOf('days', today) : undefined)
  const isOther = then && asked.periods[0] && asked.periods[0].from !== then.from
  conversation.figure = { from, asked, whole: asked.isMain ? whole : asked, former: isOther ? then : former }
  const say = figuresTold(ownRecords(glance), asked).map(spaced)
  return { question, side: { script: scriptWithId('own-figures'), answers: [{ say }] } }
}

/** 跑得怎么样, 为什么这么慢 after a run that was told of */
function runNext({ conversation, glance, text, before, answer }: Talk): Read | null {
  const next = runGoingOn(text, { question: before, answer }, glance)
  if (!next) return null
  const { question, side } = next
  // The coach has texts of his own for that.
  if (side === 'how') return asking(question)
  const say = runTold({ ...glance, question, said: answer }, side)
  if (!say) return null
  conversation.asked = question
  return { question, side: { script: scriptWithId('own-run'), answers: [{ say: say.map(spaced) }] } }
}

const tellsFigures = ({ conversation }: Talk) => TELLS_FIGURES.has(conversation.topic ?? '')

/** From here on a message stands by itself. */
const SURE_OF_ITSELF = 0.7
const SURE_TO_STAND = 0.6

const WHETHER_AGAIN = /^(那|我)?(现在|今年)?(还|再)?能(再)?(不能)?(跑到|跑进|破|达到|跑回|超过它?)/

/** 现在还能跑到吗 after a best time: what may be run over that distance now */
function againAble({ text, before }: Talk): Read | null {
  const km = WHETHER_AGAIN.test(text) && !/\d/.test(text) ? distanceIn(before) : null
  return km ? asking(`我${distanceText(km)}现在能破PB吗`) : null
}

/** 跑完睡得怎么样 after one day's run: the night that followed it */
function nightAfter({ text, answer, glance }: Talk): Read | null {
  const isOfNight = /^(那天|当天|跑完|当晚|那晚)(当晚|晚上|以后|后)?睡[了得]/.test(text)
  const told = isOfNight ? timeTold(answer, glance.today) : undefined
  return told?.of === 'day' ? asking(`${told.from}那天晚上${text.slice(text.indexOf('睡'))}`) : null
}

function ofFigure(talk: Talk, standing: number): Read | null {
  const { conversation, meant, leaning } = talk
  const own = tellsFigures(talk) ? (againAble(talk) ?? nightAfter(talk)) : null
  if (own) return own
  const sum = tellsFigures(talk) ? weekWithMore(talk) : null
  if (sum) return sum
  const [alone] = meant
  // 把周二的课挪到周三 says all of itself.
  const isWish = alone?.of.does && (alone.likelihood > 0.95 || namesSession(talk.glance))
  if (isWish && changeAsked(talk.text)) return null
  // 那全马能跑进四小时不 says all of itself.
  const isHope = alone?.of.id === 'now-able' && alone.likelihood > SURE_OF_ITSELF
  if (isHope && raceNamed(talk.text) && timeNamed(talk.text)) return asking(talk.text)
  // 都完成了吗 after 上周练了几次 is of that week's sessions.
  const isOfDues = alone && alone.of !== talk.script && /^(on-plan|what-missed)$/.test(alone.of.tells ?? '')
  if (isOfDues && alone.likelihood > SURE_OF_ITSELF) {
    const { today } = talk.glance
    const [time] = periodsIn(talk.text, today).length ? [] : periodsIn(talk.before, today)
    return asking((time?.name ?? '') + talk.text)
  }
  // 我当时有写吗 is looked up by itself.
  const isOther = alone?.of.tells !== undefined && alone.of.tells !== 'figures' && alone.of.id !== 'own-run'
  // 有几次是慢跑, after last week's runs, speaks of nothing planned.
  const isStillPast =
    alone?.of.tells?.startsWith('planned') && !periodsIn(talk.text, talk.glance.today, 'future').length
  if (isOther && !isStillPast && standing > SURE_TO_STAND) return null
  const ofRun = tellsFigures(talk) ? runNext(talk) : null
  if (ofRun) return ofRun
  const isOfFigures =
    (leaning > SURE && (!alone || alone.likelihood < SURE)) ||
    alone?.of.id === conversation.topic ||
    meant.some(({ of }) => of.tells === 'figures')
  // 工作忙，一周最多三次 asks for no figure.
  const goesOn = leaning > Math.max(standing, 1 - SURE_OF_ITSELF)
  return tellsFigures(talk) && (goesOn || isOfFigures) ? figureNext(talk) : null
}

/** What stands in the profile, the nights, the injuries or the shoes, and the words that ask for more of it */
const FACTS: Readonly<Record<string, RegExp>> = {
  'own-night': /^(那|再)?.{0,3}[晚夜]呢|^那?(hrv|静息|晨脉|睡眠)/i,
  'own-profile': /^那?(体重|身高|阈值|最大心率|跑力)/,
  'own-injuries': /最疼/,
  'own-shoes': /该(买|换)|要(买|换)|买新|撑到/,
}

/** 低吗, 比上个月呢 after last night's figure, 以前多少 after the weight */
function ofFact(talk: Talk): Read | null {
  const { glance, text, before, answer, script, side, leaning, meant, both } = talk
  const words = FACTS[script.id]
  if (!words || side?.isItsOwn) return null
  // 那天跑了什么 after the day on which it began to hurt
  const [then] = /^(那天|当天|第二天|前一天|(那|从那)?[以之]?后(?!来))(?=.*[跑练])/.exec(text) ?? []
  const day = then && timeTold(answer, glance.today)?.from
  if (day) {
    const days = then === '第二天' ? 1 : then === '前一天' ? -1 : 0
    const named = shiftDateKey(day, days)
    return asking(text.replace(then, then.endsWith('后') ? `从${named}到现在` : named))
  }
  const [figure] = turnsMeant(withoutPeriods(text, glance.today))
  const isFigure = figure!.of !== 'none' && figure!.likelihood > SURE
  const [alone] = meant
  const isElsewhere =
    both[0]?.of !== script && alone && alone.of !== script && alone.likelihood > SURE && leaning < SURE
  if (!words.test(text) && (!isFigure || isElsewhere)) return null
  // 哪天睡得最少 after 这周睡得够吗 is of that week.
  const times = periodsIn(before, glance.today).filter(({ of }) => of === 'week' || of === 'month')
  const time = /哪.*睡/.test(text) && times.length === 1 ? times[0]!.name : ''
  const say = ownTellers[script.tells!]!({ ...glance, question: time + text, said: answer })
  const question = before.replace(/[？?。\s]+$/, '') + text
  return say && { question, side: { script, answers: [{ say: say.map(spaced) }] } }
}

/** They say how a race is paced. */
const OF_PACING = ['pace-for-race', 'race-half', 'race-marathon', 'negative-split', 'race-beginning']

/** 那 310 呢 after what a race asks for: the same of another time */
function ofOtherTime(talk: Talk): Read | null {
  const { text, before, script, meant } = talk
  if (tellsFigures(talk) || script.does) return null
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
export function readInDanger({ topic }: Conversation, asked: string, stop: string): Read {
  const text = plain(asked)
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

/** As it is meant where it stands; the app's own buttons say all of it. */
export function readInTalk(conversation: Conversation, { question: asked, ...own }: Glance): Read {
  const { asked: before, topic } = conversation
  // 为什么 after a figure asks for its reason.
  const isOfFigure = topic === 'own-figures' && isKnownWording(asked)
  const assent = assentTold(conversation, { ...own, question: plain(asked) })
  if (assent && topic)
    return { question: asked, side: { script: scriptWithId(topic), answers: [{ say: assent }] } }
  // 不想跑 after 周五有坡跑吗 is of that day.
  // So is 组间休息几分钟.
  const isOfPlan =
    topic &&
    (asked.length < SHORT || REST.test(asked)) &&
    (scriptWithId(topic).tells?.startsWith('planned') ||
      (REST.test(asked) && changesPlan(scriptWithId(topic))))
  if (knownByHeart(asked) && !isOfFigure && !isOfPlan) return asking(asked)
  const text = plain(asked)
  const glance = { ...own, question: text }
  const meant = scriptsMeant(nameless(glance))
  const [alone] = meant
  // 右膝彻底好了 says all of itself.
  const isAwaited = topic !== null && isExpected(text, scriptWithId(topic))
  const tellsCourse =
    courseOf(text) !== null && placeNamed(text) !== null && !/^[他她]/.test(text) && !isAwaited
  // So does 记住我不喝牛奶.
  const isDone = alone && alone.likelihood > SURE && alone.of.id === 'remember'
  if (!before || !topic || tellsCourse || isDone) return asking(text)

  const script = scriptWithId(topic)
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
  const meantSide = sideMeant(text, thing ? withSides(sided, thing.more) : sided)
  const isOtherThing =
    ONLY_DAY.test(text) && meantSide && !meantSide.isItsOwn && meantSide.of.side !== 'tomorrow'
  const isNotForThem = meantSide && situations.stopped!(glance) && isForRunners(meantSide.of)
  const side = isOtherThing || isNotForThem ? null : meantSide
  // 就 10 分钟 is still running for whoever mustn't.
  if (isNotForThem && script.tells?.startsWith('planned') && !(alone && isUrgent(alone.of)))
    return { question: text, side: { script, answers: [{ say: [stopInWords(glance)] }] } }
  // A doctor has looked: what comes next is no longer of the danger. Of somebody else nothing is known.
  const isOver = script.stopsAll && !own.complaint?.stop && !NAMED.ofSomeoneElse.test(before)
  if (isOver && alone && alone.likelihood > SURE && !side?.isItsOwn) return asking(text)
  const leaning = side?.isItsOwn || isStillDanger || isOnlyPart(text, own.today) ? 1 : leaningOf(text)
  const sideShare = leaning * (side?.likelihood ?? 0)
  const answer = lastAnswer(conversation)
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
    alone?.of.id === 'whether-ahead' &&
    alone.likelihood > SURE &&
    periodsIn(text, own.today, 'future').length > 0
  if (isOfDay && !side?.isItsOwn && side?.of.side !== 'tomorrow') return asking(text)
  // 那还是 3 小时 15 吧, after 会不会太保守
  const isOfGoal = topic === 'now-able' && conversation.formerTopics[0] === 'goal' && GOES_BACK.test(text)
  const goal = goalInFull(text, isOfGoal ? scriptWithId('goal') : script, changeAsked(text), before)
  // 算了不加, when something else has been talked of since the draft
  const isDrafted = draftBefore(conversation, own.world) !== null
  if (!goal && isDrafted && alone?.of.does === 'keep' && alone.likelihood > 0.9 && !script.does)
    return asking(text)
  if (!script.does && !isUrgent(script) && /^(那|好吧?|算了|就|[，,\s])*不补了[吧啊]?$/.test(text))
    return { question: text, side: { script, answers: [{ say: ['好，不补，接着跑下一堂。'] }] } }
  if (!goal && SAYS_DROP.test(text) && !isUrgent(script) && isWaiting(conversation, own.world))
    return asking('算了不改了')
  const read = goal
    ? asking(goal)
    : (ofRecord(talk) ?? ofWeeks(talk) ?? ofOtherTime(talk) ?? ofTeamDraft(talk) ?? ofDraft(talk))
  if (read) return read

  // 他非要跑怎么办 asks for another side of what was just said of him; after a danger what only looks like another
  // matter may still be of it.
  // 陈一鸣为什么不来 names the one it is about, whatever side it looks like.
  const isSide = !matesNamed(glance).length && sideShare > (isUrgent(script) ? 0.2 : 0.5)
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
