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
/** 没大碍, 没查出问题, 不用停跑, 不是心脏的问题, 膝盖不疼了, 别跑太快 */
const NOTHING_WRONG =
  /没(有|什么|发现|查出来?|大|太)*(事|问题|毛病|关系|碍|异常|不正常)|不(要紧|齐|影响|耽误|是心脏(的问题)?)|不(用|必|需要)(担心|停|歇|休息)|不(再|怎么)?[疼痛闷慌晕喘肿]了|(别|不要|不能)跑(太|得|那么|[快长多全半])/g
/** A doctor or an examination has given the all-clear. */
const CLEARED =
  /(医生|大夫|[心骨内外]科|检查|复查|[查拍验][过了完]|看过|去看了|心电图|彩超|片子|抽血|结果出来).{0,8}(正常|一切都?好|同意|批准|放行|可以了|(可以|能|让我?|放心|继续|恢复)(开始|继续|恢复|正常|慢慢|照常)*(慢?跑|训练|恢复))|正常了?.{0,4}(医生[说看]|看过医生)/
/** Any other negation, condition, delay or trouble: 医生没说可以跑, 心电图有点异常, 两周后可以跑, 医生说没事，今天又疼了 */
const DOUBT =
  /[不没别禁才等]|的话|约了|挂了?号|还要|再说|跑步机|住院|观察|慎重|[还又](?!可以|能|要)|[停歇息养](?!跑?.{0,3}了)|异常|问题|毛病|太早|如果|要是|只要|就(能|可以)|[周月天年]后|过[几两半\d]|下(个?月|周)(能|可以)|但.{0,5}[疼痛闷慌晕喘]/
export function isMedicallyCleared(text: string): boolean {
  const told = text.replaceAll(NO_VERDICT, '').replaceAll(NOTHING_WRONG, '正常')
  return CLEARED.test(told) && !DOUBT.test(told)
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
