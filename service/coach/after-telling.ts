import type { Glance } from '../figures/glance.ts'
import { lastAnswer, type Conversation } from './conversation.ts'
import { situations } from './figures.ts'
import { asking, namesChange, type Read } from './going-on.ts'
import type { Meant } from './reading/examples.ts'
import { isExpected, lifeSaid } from './reading/following.ts'
import { isForOthers, isUrgent, scriptWithId, type Script } from './scripts.ts'
import { withoutHead } from './told/team-notice.ts'
import { matesNamed } from './told/who.ts'

/** What somebody tells of family and work after any answer, and the words that they want for them */

const SURE = 0.5

// ---- Words for somebody else ----

const WANTS_WORDS =
  /(给|帮|替)我?[写想编来整]?(上|出)?[一两]?[句段条](话|微信|消息)?|[写编来整]一?[句段](话)?.{0,6}(发|转|给)|我?(直接|就|好)?(发|转)(给|过去)[他她]?/
const ASKS_HOW_TO_SAY =
  /(怎么|咋|如何)(去|好好)*(跟|和|对|回|劝)(我|一下)?([他她]们?|老公|老婆|对象|婆婆|公公|爸妈|我?[爸妈]|领导|老板|同事|家里人?|朋友|闺蜜)(说|讲|开口|解释|交代|商量)?[啊呢呀]*[？?]*$|(跟|和|对)(他|她|领导|老板|老公|老婆|婆婆|同事|家里|我?[爸妈]).{0,2}(怎么|咋|如何)(说|讲|开口|解释)/
/** What scripts call the side that has such words */
const WORDS = ['how-say', 'what-to-say', 'say', 'say-what', 'tell-them', 'word-it']
const PLACES_OF_NOTICES = ['app-team-tell', 'lead-rain', 'write-notice']
const OF_TEAM = /通知|公告|群里|团里|队里|大家|计划|课表|记录/

/** 教练说，我周日最多跑一半: what was advised, as the one who was told it passes it on */
function inTheirWords(answer: string): string {
  const [first = ''] = answer.split('\n')
  // 「讨论」 is only a place in the app.
  const [quoted] = /「[^」]{7,}」/.exec(answer) ?? []
  if (quoted) return `就发这句：${quoted}`
  const [sentence = ''] = first
    .replaceAll(/\[[做停]：([^\]]*)\]/g, '$1')
    .replace(/^那就?/, '')
    .split('。')
  // What tells how to treat somebody isn't for their own eyes.
  return /[他她]|对方|家里人/.test(sentence)
    ? '就发这句：「我心里有数，不舒服马上停，几点回来提前跟你说。」'
    : `就发这句：「教练说，${sentence.replaceAll('你', '我')}。」`
}

/** 那我怎么跟程远山说, 你帮我写一句发给队长: whoever is hurt tells that. */
function wordsForTeam(glance: Glance, script: Script, before: string): string | null {
  const { question: text } = glance
  const isWish = WANTS_WORDS.test(text) || ASKS_HOW_TO_SAY.test(text) || /怎么跟.{2,5}(说|讲)/.test(text)
  const isHurt = situations.injured!(glance) || situations.stopped!(glance)
  if (!isWish || !isHurt || script.does || /计划|课表|通知|公告/.test(text)) return null
  if (matesNamed(glance).length > 0) return script.isOfBody ? '要不要告诉跑友我受伤了' : null
  return /队长|团课|领队|跑团/.test(`${before} ${text}`) ? '跟队长请个假 怎么说' : null
}

/** 那你帮我写一段呗 周三七点老地方集合, after where a notice is put */
function noticeFor({ question: text }: Glance, { id }: Script): string | null {
  const words = withoutHead(text).replace(/^(那|你|就|[吧呗啊，,：:\s])+/, '')
  return PLACES_OF_NOTICES.includes(id) && WANTS_WORDS.test(text) && words !== text && /[点周\d]/.test(words)
    ? `给大家写个通知 ${words}`
    : null
}

/** 给我一句话 我发给他, 那我怎么跟老公说 */
function wordsWished(conversation: Conversation, glance: Glance, script: Script): string[] | null {
  const { question: text } = glance
  const isWish = WANTS_WORDS.test(text) || ASKS_HOW_TO_SAY.test(text)
  if (!isWish || OF_TEAM.test(text) || matesNamed(glance).length > 0 || script.does) return null
  const written = WORDS.flatMap((name) => script.more?.find(({ side }) => side === name) ?? [])[0]
  // Who hasn't run or who leads the team is no advice that could be passed on.
  if (!written && script.tells && isForOthers(script)) return null
  return written?.say ?? [inTheirWords(lastAnswer(conversation))]
}

// ---- What is only told ----

/** They ask for the days that somebody is away. */
const OF_TRIPS = ['travel']
const ONLY_DAYS = /^(大概|应该|就|是|从|[，,\s])*(\d+月)?\d+[号日]?(到|至|-|~)(\d+月)?\d+[号日][吧啊]?$/
/** 12 号到 16 号, after what becomes of the plan on a trip */
const daysAway = (text: string, topic: string): string | null =>
  OF_TRIPS.includes(topic) && ONLY_DAYS.test(text)
    ? `${text.replace(/[吧啊]$/, '')}出差，那几天的课删掉`
    : null

export function ofTelling(
  conversation: Conversation,
  glance: Glance,
  alone: Meant<Script> | undefined,
): Read | null {
  const { topic, asked: before } = conversation
  if (!topic || !before) return null
  const script = scriptWithId(topic)
  const { question: text } = glance
  // 我只能早上跑, after advice on a trip, wants nothing moved.
  const isWish = alone?.of.does !== undefined && (script.does !== undefined || namesChange(text))
  const away = daysAway(text, topic)
  if (away) return asking(away)
  const isOther = alone && alone.likelihood > SURE && (isUrgent(alone.of) || isWish)
  if (isOther || isUrgent(script) || isExpected(text, script)) return null
  const notice = noticeFor(glance, script)
  if (notice) return asking(notice)
  const forTeam = wordsForTeam(glance, script, `${before} ${lastAnswer(conversation)}`)
  if (forTeam) return asking(forTeam)
  const say = wordsWished(conversation, glance, script) ?? lifeSaid(text, script)?.say ?? null
  return say && { question: before, side: { script, answers: [{ say }] } }
}
