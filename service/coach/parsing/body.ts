import { injurySpots } from '../../../src/training/body/sites.ts'

/** What a question says about the body */

const HURTS =
  /(?<!(?<![骨趾指])头|[心壳])疼|(膝盖?|胯骨?|髋|跟腱|脚踝|足底|胫骨|腰).{0,4}酸|刺痛|(?<!会)肿(?!过)|拉伤|(?<![会怕防免易])(扭(伤|了|到)|崴|受伤)|(?<![会怕])伤了|老伤|旧伤|发紧|僵|疙瘩|鼓包|硬块|拉了一下|抻|(跟腱|小腿|大腿|腘绳|膝盖?|足底|髂胫束).{0,6}紧/
/** 膝盖也不疼 reports no pain, 膝盖不疼了 one that is over. */
const NO_PAIN = /(不|没有?)(怎么|太|觉得|什么|再|哪[里儿])?[疼酸肿](?!了)/g
/** 三年前崴过脚, 去年膝盖疼过 */
const LONG_PAST = /(去年|前年|年前|以前|小时候)[^，。！？,\s]*过[^，。！？,\s]*/g
const hurts = (text: string): boolean => HURTS.test(text.replaceAll(LONG_PAST, '').replaceAll(NO_PAIN, ''))
/** Not 消肿了 or 不肿了 */
export const isSwollen = (text: string): boolean =>
  /(?<![会消])肿(?!过)/.test(text.replaceAll(NO_PAIN, '').replaceAll(/不肿了/g, ''))
/** The ways to say that something is over; `spellings.json` has more */
const RECOVERED = '(?<![没还])恢复了(?=$|[，。！,!\\s])'
const OVER = `(?<![没还])好了(?!没|吗)|没事了|痊愈|没什么不舒服|${RECOVERED}`
const BETTER = new RegExp(`好多了|不疼了|${OVER}`)
const EASES = /好些了|好一?点了?|轻(多|一?点|些)了|没那么疼|见轻|好转|没(什么)?感觉了|只有?1分/

/** Pain that is only gone for a while, such as after a rest, or that has come back */
const COMES_BACK = [
  /(跑开|跑热|热身|活动|走走|走一走|走几步|揉|按|贴|敷|吃了?药|歇|休息|睡|停|跑完|跑起来|过一?会|热了).{0,8}(就|又|也就)?.{0,2}(不疼了|没事了|好了|好一?点|松了)/,
  /就(都|又)?.{0,2}(不疼|没事|好了|好一?点|松)/,
  /(不疼了|没事了|好了|好多了).{0,12}(又|但|可是|不过|还是|还有|还肿|结果|一(跑|走|快|下[楼坡]|蹲|使劲))/,
  /又(疼|犯|肿|紧|不舒服|复发)|复发|老毛病|反反复复|时好时坏|好了又/,
]

const PLACE =
  /(左|右|两边|双)?(侧|边|脚|腿)*?(膝盖?|跟腱|脚踝|脚底|足底|足弓|脚背|脚跟(?!腱)|脚掌|小腿|大腿|胫骨|髋|胯|腰|背|腘绳肌|髂胫束|臀|脚趾)(外侧|内侧|前面|后面|下面)?/

/** 左跟腱 in 我左脚跟腱早上紧 */
export function siteNamed(question: string): string | null {
  const [, side = '', , place, part = ''] = PLACE.exec(question) ?? []
  const bodySite = place && side + place + part
  return bodySite && injurySpots({ bodySite }).length ? bodySite : null
}

/** 我没事 says that nothing is wrong, 我没事吧 asks. */
const isFine = (text: string): boolean => /我(真的?)?没[病事](?![吧吗干])/.test(text)

/** 我完全好了吗 and 恢复了没 report nothing. */
const ASKS_WHETHER_WELL = /((好|没事)了|恢复了?|痊愈了?)(吗|么|没(?!事|问题|什么|再))/

export type ReportedPainCourse = 'healed' | 'better' | 'eases' | 'returns' | 'hurts'

/** 是不是好了, 如果好了 and 歇两天就好了 don't count as better or healed. */
export function painCourseOf(text: string): ReportedPainCourse | null {
  if (COMES_BACK.some((told) => told.test(text)) && (hurts(text) || BETTER.test(text))) return 'returns'
  if (ASKS_WHETHER_WELL.test(text)) return hurts(text) ? 'hurts' : null
  if (/是不是.{0,4}(好|没事)|算.{0,2}好|如果|要是|等.{0,8}好|(什么时候|多久|几天).{0,6}好/.test(text))
    return hurts(text) ? 'hurts' : null
  if (/(已经|完全|全|彻底)(都)?好了|痊愈|彻底好|完全恢复/.test(text) || isFine(text)) return 'healed'
  if (BETTER.test(text)) return 'better'
  if (EASES.test(text)) return 'eases'
  return hurts(text) ? 'hurts' : null
}

const ILLNESS =
  '发烧(?!友)|低烧|高烧|(?<!退)烧了.{1,2}[天夜晚](?!的)|感冒|流感(?!季)|新冠|阳了|咳嗽|拉肚子|腹泻|肺炎|支原体|甲流|乙流|(?<!毛)病了'
const SYMPTOM =
  /烧到|发热|咳得|嗓子疼|喉咙疼|呕吐|(?<![跑快])吐了|(体温|量).{0,4}(3[7-9]|4[01])度|(?<![\d.:])(3[7-9]|4[01])(度\d|\.\d)(?!\d|\s*(公里|公斤|斤|分|秒|%)|.*(天|气温|外面|室外))|生病/
const NOT_ILL = /[不没]有?(发烧|咳)|疫苗|预防|怕|会不会/
/** Also of one that is over */
export const speaksOfIllness = (text: string): boolean => new RegExp(ILLNESS).test(text) || SYMPTOM.test(text)
/** At least two, because he asks for two days without fever */
const DAYS = '((\\d\\d|[2-9两二三四五六七八九十])天|周)'
/** 退烧三天了, 前天就退烧了, 两天没发烧了 */
const FEVER_GONE = new RegExp(
  `退烧[^第]{0,3}${DAYS}|(${DAYS}(前.{0,2})?|前天.{0,2})退烧了|${DAYS}[都没有不再]{1,3}发?烧`,
)
export const isFeverLongGone = (text: string): boolean => FEVER_GONE.test(text)
/** 感冒两周前就好了, 昨天才好; but not 感冒了，膝盖好了 */
const ILLNESS_OVER = new RegExp(
  `(${ILLNESS}|发过烧|(?<!毛)病)[^膝腿脚腰踝腱等]{0,12}((?<![没还不快])好了(?![一没吗吧点些很大])|刚好|(?<!几)天才好|好啦|痊愈|没事了|${RECOVERED})|阳康|${FEVER_GONE.source}`,
)
/** 病好了 says it, 没事了 may mean anything. */
export const saysIllnessIsOver = (text: string): boolean => ILLNESS_OVER.test(text)
/**
 * What was said before an illness was over counts only if it goes on: 上周发烧 退烧四天了, but 还在咳嗽，烧退了三天. 感冒好了，又发烧了 is a
 * new illness, and 退烧了 not yet the end of one.
 */
export function isIll(text: string): boolean {
  const over = ILLNESS_OVER.exec(text)
  const before = over && /还|现在/.test(text.slice(0, over.index)) ? text.slice(0, over.index) : ''
  const rest = over ? `${before} ${text.slice(over.index + over[0].length)}` : text
  return !NOT_ILL.test(rest) && (speaksOfIllness(rest) || (!over && /刚退烧|退烧[了的]/.test(rest)))
}

/** With a stuffy nose or a sore throat, short runs are allowed. */
export const isMereCold = (text: string): boolean =>
  /感冒|鼻|嗓|喉/.test(text) && !/烧|热|度|3[7-9]|咳|胸|酸/.test(text)

const LONG_AGO = /早(?![上晨])|上个?月|[周月年]前|[月年]了|去年/
/** 感冒刚好, 上周感冒，昨天才好 and 上周流感，现在好了, but not 感冒早好了 or 上周感冒，现在好了 */
export const wasIllLately = (text: string): boolean =>
  ILLNESS_OVER.test(text) &&
  (/[刚才]好/.test(text) || !(LONG_AGO.test(text) || (isMereCold(text) && /上个?周/.test(text))))

const WELL = new RegExp(
  `^(${OVER})[啦。！!]*$|(病|感冒|发烧|流感|肚子|我|现在|已经|都|全|完全|彻底|基本)(${OVER})`,
)
export const isWell = (text: string): boolean =>
  !ASKS_WHETHER_WELL.test(text) && (WELL.test(text) || ILLNESS_OVER.test(text) || isFine(text))

/** 5 for 疼 5 分, out of ten */
export function painScoreOf(text: string): number | null {
  const [, score] = /疼.{0,6}?(\d{1,2})\s*分(?!钟)|(?<=\D)(\d{1,2})\s*分疼/.exec(text) ?? []
  return score ? Math.min(Number(score), 10) : null
}
