import { normalizeQuestion } from '../parsing/plain.ts'
import { scripts, type Script } from './scripts.ts'

/** Recognises dangers, which come before everything else. The words that report them are in the scripts, in `hears`. */

/** 腿 + 肿|胀 + 热|烫 - 踝|崴: a word of each part in any order, and none of those after the minus */
function ruleOf(words: string): (text: string) => boolean {
  const [heard = '', without] = words.split(' - ')
  const all = heard.split(' + ').map((part) => new RegExp(part, 'i'))
  const none = without === undefined ? null : new RegExp(without, 'i')
  return (text) => all.every((part) => part.test(text)) && !none?.test(text)
}

const dangers = scripts.flatMap((script) =>
  script.hears ? [{ script, rules: script.hears.map(ruleOf) }] : [],
)

/** 不疼, 也没麻; 会不会晕, 怕心慌, 怎么预防中暑, 如果晕倒了: denied, feared or supposed. 跑完胸闷会不会有事 does report 胸闷. */
const NOT_SO = [
  /(也|都|又|并)?(不|没有?)(怎么|太|觉得|什么)?(胸口?|头|腿)?(疼|痛|闷|晕|麻|肿|烫|发热|发烧|喘|慌|红|青|黑|难受|吐|出血|[尿咳]血|血尿|瘸|一瘸一拐)/g,
  /[^\s，。！？,]*(预防|避免|防止|怎么防)[^\s，。！？,]*/g,
  /(会不会|会(?=.{1,6}吗)|(?<!不)怕(?!是)|担心|万一|如果|要是|为什么有?的?人会?|听说|新闻|梦见|引起|导致)[^\s，。！？,]*/g,
]
/** 胸口不疼了, 心不慌了 still report a danger: such trouble needs a doctor even if it has passed. */
const HEART_IS_CALM =
  /(?<=(胸|(?<!放)心)[^，。！？,\s]{0,4})(不|没有?)(?=[疼痛闷慌]了)|(不|没有?)(?=(胸口?|心口?)[疼痛闷慌]了)/g
/** Quotes from books and the names of sessions aren't the runner's own words. */
const QUOTED = /「[^」]*」/g

/** Leaves out what is only supposed: 怎么预防, 会不会影响比赛 */
export const withoutHypotheticals = (text: string): string =>
  NOT_SO.slice(1).reduce((rest, part) => rest.replaceAll(part, ''), text)

/** 没有黑尿 and 不是我，是我儿子 deny a danger. 胸口不疼了 doesn't, because the chest did hurt. */
export const isDangerDenied = (text: string): boolean =>
  /不是我(?!的)|^那?是我?(爸|妈|老|儿|女|孩|朋友|队友|同)/.test(text) ||
  (!dangerIn(text) &&
    dangerIn(text.replaceAll(/(没有?|不是?)(?![有是]|[^，。！？,\s]{1,3}了)/g, '')) !== null)

/** A doctor or an examination has given the all-clear. */
const CLEARED =
  /(医生|大夫|检查|查过|查了|看过|心电图|片子).{0,8}(没事|没问题|没有问题|正常|可以跑|能跑了|同意|放行|让我?慢?跑)|(没事|正常)(?![吧吗])了?.{0,4}医生/
/** 医生说暂时不能跑了, 医生没说可以跑, 还没看过医生 */
const NOT_CLEARED =
  /(不|没有?|别)(说|是|很|太)*(正常|可以|能慢?跑|同意|放行|让我?慢?跑)|没有?(去|让)?(看|查|检查)(过|医生|大夫)/
export const isMedicallyCleared = (text: string): boolean => CLEARED.test(text) && !NOT_CLEARED.test(text)
const BEFORE_A_DOCTOR = new Set(['until-seen', 'until-emergency', 'while-lame'])

export function dangerIn(question: string): Script | null {
  const text = normalizeQuestion(question.replaceAll(QUOTED, '')).replaceAll(HEART_IS_CALM, '')
  const reported = NOT_SO.reduce((rest, part) => rest.replaceAll(part, ''), text)
  const found = dangers.find(({ script, rules }) =>
    // Somebody who is afraid of harming themselves is in danger now, so fears count here.
    rules.some((rule) => rule(script.id === 'danger-life' ? text : reported)),
  )?.script
  if (!found || (isMedicallyCleared(text) && BEFORE_A_DOCTOR.has(found.stops ?? ''))) return null
  return found
}
