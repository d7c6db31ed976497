import { normalizeQuestion } from '../parsing/plain.ts'
import { withoutDenied, withoutSupposed } from '../parsing/reported.ts'
import { ownWords } from '../parsing/whose.ts'
import { scripts, type Script } from './scripts.ts'

/** Recognises dangers, which come before everything else. The words that report them are in the scripts, in `hears`. */

const clausesOf = (text: string): string[] => text.split(/[\s，。！？,!?；;]+/)

/**
 * 腿 + 肿|胀 + 热|烫 - 踝|崴: a word of each part in any order. The clauses that report it have none of the words after the
 * minus: 深蹲完眼前发黑 is no danger, 眼前发黑 蹲了一会儿 is one.
 */
function ruleOf(words: string): (text: string) => boolean {
  const [heard = '', without] = words.split(' - ')
  const all = heard.split(' + ').map((part) => new RegExp(part, 'i'))
  const none = without === undefined ? null : new RegExp(without, 'i')
  return (text) => {
    if (!all.every((part) => isSaid(part, text))) return false
    const reporting = clausesOf(text).filter((clause) => all.some((part) => isSaid(part, clause)))
    return !none?.test(reporting.join(' ') || text)
  }
}

/** Words that change nothing, but may stand between those that report a danger: 心就慌, 眼睛又有点发黑 */
const FILLERS = /就|都|也|又|还|老是|总是?|一直|突然|好像|感觉|有点儿?|有些|一下子?/g
/** 没意思 for 一点意思都没有 */
const NONE_AT_ALL = /一点儿?([^，。！？,\s]{1,3})[都也]没有?/g

const isSaid = (words: RegExp, text: string): boolean =>
  words.test(text) || words.test(text.replaceAll(NONE_AT_ALL, '没$1').replaceAll(FILLERS, ''))

const dangers = scripts.flatMap((script) =>
  script.hears ? [{ script, rules: script.hears.map(ruleOf) }] : [],
)

/** 胸口不疼了, 心不慌了 still report a danger: such trouble needs a doctor even if it has passed. */
const HEART_IS_CALM =
  /(?<=(胸|(?<!放)心)[^，。！？,\s]{0,4})(不|没有?)(?=[疼痛闷慌]了)|(不|没有?)(?=(胸口?|心口?)[疼痛闷慌]了)/g
/** Quotes from books and the names of sessions aren't the runner's own words. */
const QUOTED = /「[^」]*」/g
/** The heart rates in a pasted plan are targets: 周二 慢跑 心率<145. But 坐着心率还有160 below it is a report. */
const PLANNED_HEART_RATES = /(?<=录进[^：:]*课表[^]*)(?<![坐躺]着)心率/g
/** 周一 休息，周二 慢跑 心率145 says nothing about the heart at rest, but 周六休息，周日早上起来心率150 does. */
const REST_DAYS =
  /(?<=周[一二三四五六日][\s：:]*)休息(?![^]*([坐躺]着|醒.?|(?<!跑)起来)心[率跳])(?=[\s，,；;。]*(周[一二三四五六日]|$))/g

const reportedIn = (text: string): Script[] =>
  dangers.flatMap(({ script, rules }) => {
    // Somebody who is afraid of harming themselves is in danger now, so fears count here.
    const reported = script.id === 'danger-life' ? text : withoutDenied(withoutSupposed(text))
    return rules.some((rule) => rule(reported)) ? script : []
  })

const plain = (question: string): string =>
  normalizeQuestion(question.replaceAll(QUOTED, ''))
    .replaceAll(HEART_IS_CALM, '')
    .replaceAll(PLANNED_HEART_RATES, '')
    .replaceAll(REST_DAYS, '')

/** What the runner reports of themselves, the most urgent first. Who is typing needs no resuscitation. */
export const ownDangersIn = (question: string): Script[] =>
  reportedIn(ownWords(plain(question))).filter(({ id }) => !/collapse|relative/.test(id))

export const isOfTheHeart = (scriptId: string): boolean => /heart|effort|pressure/.test(scriptId)

/** 昨天有人晕倒送医院了, 我天天接晕倒的病人: others who are being looked after already */
const IN_GOOD_HANDS =
  /(?<![要该用没不])(送|去|在).{0,2}(医院|急诊)(?![^，。！？,\s]*([吗吧行]|看看))|住院|病人|患者/

/** The most urgent danger, of the runner or else of somebody else */
export function dangerIn(question: string): Script | null {
  const text = plain(question)
  return ownDangersIn(question)[0] ?? (IN_GOOD_HANDS.test(text) ? null : (reportedIn(text)[0] ?? null))
}
