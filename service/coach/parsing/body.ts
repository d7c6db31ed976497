import { injurySpots } from '../../../src/training/body/sites.ts'
import type { PainCourse } from '../../figures/parsed-question.ts'

/**
 * What a question says about the body. This only begins a rest and chooses the words of an answer, so a word too many costs
 * one tap, and no word ends anything.
 */

/** Whether one of the words is said and not denied: 膝盖疼, but not 膝盖不疼 */
const says = (text: string, words: readonly string[]): boolean =>
  new RegExp(`(?<!(不|没|没有|不是)(怎么|太|觉得|什么|再|想|会|哪[里儿])?)(${words.join('|')})`).test(text)

const PAIN = [
  '(?<!(?<!骨)头|[心壳])疼',
  '刺痛|发紧|僵|抻|拉伤|拉了一下|鼓包|硬块|积水',
  '崴|扭[伤了到]|摔[了到伤]|闪了|歪了|(?<![会怕])受伤|[老旧]伤',
  '(?<!消)肿',
  '(膝盖?|胯|髋|跟腱|脚踝|足底|胫骨|腰).{0,4}[酸紧]|(小腿|大腿|腘绳|髂胫束).{0,6}紧',
]
export const hurts = (text: string): boolean => says(text, PAIN)
export const isSwollen = (text: string): boolean => says(text, ['(?<!消)肿', '积水'])

const ILLNESS = [
  '[发低高]烧(?!友)|退烧|(开始|还在|又|一直)烧(?!脂)|烧([到起得]|了[好几一两三\\d])|[发寒]热(?![敷身])',
  '(感冒|流感(?!季)|新冠|阳了|[甲乙]流|肺炎|支原体|诺如|疱疹)(?!疫苗)',
  '咳|嗓子|喉咙|鼻塞|鼻子.{0,3}[塞堵]',
  '拉肚子|拉稀|窜稀|腹泻|肠胃炎|呕吐|上吐|又吐|[吐拉]了?[好几\\d一两三四五六七八九十]+[次回天晚]',
  '(?<!毛)病了|生病|哆嗦',
  '(3[7-9]|4[01])度\\d|我(3[89]|4[01])度|体温3[89]|(?<![\\d.:])3[89]\\.\\d(?!\\d|\\s*[公斤分秒%])',
]
export const speaksOfIllness = (text: string): boolean => says(text, ILLNESS)

const PLACE =
  /(左|右|两边|双)?(侧|边|脚|腿)*?(膝盖?|跟腱|脚踝|脚底|足底|足弓|脚背|脚跟(?!腱)|脚掌|小腿|大腿|胫骨|髋|胯|腰|背|腘绳肌|髂胫束|臀|脚趾)(外侧|内侧|前面|后面|下面)?/

/** 左跟腱 in 我左脚跟腱早上紧 */
export function siteNamed(question: string): string | null {
  const [, side = '', , place, part = ''] = PLACE.exec(question) ?? []
  const bodySite = place && side + place + part
  return bodySite && injurySpots({ bodySite }).length ? bodySite : null
}

/** 5 for 疼 5 分, out of ten */
export function painScoreOf(text: string): number | null {
  const [, score] = /疼.{0,6}?(\d{1,2})\s*分(?!钟)|(?<=\D)(\d{1,2})\s*分疼/.exec(text) ?? []
  return score ? Math.min(Number(score), 10) : null
}

// ---- How it goes on ----

/** 好了吗, 是不是好了, 几天能好 */
const ASKS = /吗|没$|是不是|算.{0,2}好|等|什么时候|多久|几天/
/** 跑开了就不疼, 又疼了, 好了又疼 */
const RETURNS = /就.{0,3}(不疼|没事|好|松)|又|复发|老毛病|反反复复|时好时坏/
const HEALED = /(已经|完全|全|彻底)(都)?好|痊愈|完全恢复|我(真的?)?没[病事]/
const BETTER = /好多了|不疼了|没事了|(?<![没还])(好了|恢复了)|没什么不舒服/
const EASES = /好些了|好一?点了?|轻(多|一?点|些)了|没那么疼|见轻|好转|没(什么)?感觉了|只有?1分/

/** 刚才点错了！, 点错了，我还没好; but not 手表按错了 or 点错了，我想看周三的课 */
const PRESSED_WRONGLY =
  /^[我是刚才昨天上次啊哎呀哦糟了不对手滑快好像可能小心意思抱歉抖起晕等糕那个这面点按选错\P{L}]*[点按选]错[了啦啊呀]*(\P{L}+(我(?!想看|要的)|其实|还没).*|\P{L}*)$/u
/** 又犯了, 昨晚又来了; but not 冬天又来了, 又犯懒了 or 又喘又累 */
const BACK =
  /又(?!.{1,2}又)[^，。！？,\s]{0,4}([疼肿慌喘]|晕(?!车)|闷(?!热)|难受|不舒服|犯(?![懒困]))|(^|[，,\s]|[昨今早刚].)又来了/
export const isBack = (text: string): boolean => BACK.test(text) || PRESSED_WRONGLY.test(text)

export function courseOf(text: string): PainCourse | null {
  const isHurt = hurts(text)
  const isBetter = HEALED.test(text) || BETTER.test(text)
  if (RETURNS.test(text) && (isHurt || isBetter)) return 'returns'
  if (ASKS.test(text) || !(isBetter || EASES.test(text))) return isHurt ? 'hurts' : null
  return HEALED.test(text) ? 'healed' : isBetter ? 'better' : 'eases'
}
