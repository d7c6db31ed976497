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

/** Guesses, questions, old results, and what a watch or a website says */
const NO_VERDICT =
  /((?<!说|医生|大夫)(应该|估计|大概|可能|觉得|感觉)|希望|能不能|行不行|有没有|是不是|要不要|去年|以前|上次|手表|手环|网上|百度)[^，。！？,\s]*|(事|问题|正常|[跑练]步?)了?([吗吧]|(?=[?？]))/g
/** 没大碍, 没查出问题, 不用停跑, 不是心脏的问题 */
const NOTHING_WRONG =
  /没(有|什么|发现|查出来?|大|太)*(事|问题|毛病|关系|碍|异常|不正常)|不要紧|不(用|必|需要)(担心|停|歇|休息)|不(影响|耽误)(跑步?|训练|运动)|不是心脏/g
/** A doctor or an examination has given the all-clear. */
const CLEARED =
  /(医生|大夫|[心骨内外]科|检查|复查|[查拍验][过了完]|看过|去看了|心电图|彩超|片子|抽血|结果出来).{0,8}(没事|正常|一切都?好|同意|批准|放行|(?<!不)可以了|(可以|能|让我?|放心|继续|恢复)(开始|继续|恢复|正常|慢慢|照常)*(慢?跑|训练|恢复))|(没事|正常)了?.{0,4}(医生[说看]|看过医生)/
/** 医生说暂时不能跑了, 医生没说可以跑, 还没看过医生, 心电图有点异常, 两周后可以跑, 医生说没事，今天又疼了 */
const NOT_CLEARED = [
  /(别|禁止|暂停|停止|不(能|可以|要|让|许|准|允许|同意|建议|适合|宜|该))(再|继续|我|去|剧烈)*([练训运]|跑(?!太|得|那么|[快长多全半马]))/,
  /(不|没有?)(说|同意|批准|让|放行)|还(早|不行|没[看查做出拿去])|太早|没有?去?(看|查|检查|出|拿)(过|来|到|医生|大夫)/,
  /不(太|是|很|完全)*正常|异常|(?<!没)有[点些个小]*(问题|毛病)/,
  /才(能|可以|让)|(等|如果|要是|只要|[周月天年]后|下个?月|下周|养好|休息|歇)[^，。医]{0,8}(再|就|可以|能|恢复|开始)慢?[跑练训恢]/,
  /(休息|[歇停养])(?!了|.{0,7}医).{0,3}[月周]|(又|还).{0,4}([疼闷慌晕喘]|难受|不舒服|发黑)/,
]
export function isMedicallyCleared(text: string): boolean {
  const told = text.replaceAll(NO_VERDICT, '').replaceAll(NOTHING_WRONG, '没事')
  return CLEARED.test(told) && !NOT_CLEARED.some((one) => one.test(told))
}
const BEFORE_A_DOCTOR = new Set(['until-seen', 'until-emergency', 'until-well', 'while-lame'])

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
