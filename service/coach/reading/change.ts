import type { DateKey } from '../../../src/lib/time.ts'
import type { Glance } from '../../figures/glance.ts'
import { scriptFor } from '../choosing.ts'
import { isAilment, isUrgent, scriptWithId } from '../scripts.ts'

/** What a runner wants changed, and whether it is something planned */

/** Between what is said of the same session one after the other */
export const THEN = '；'

export type Does =
  /** Days or sessions go */
  | 'free'
  /** A session goes to another day */
  | 'move'
  /** Two days for one another */
  | 'swap'
  /** All that comes, because it is too much */
  | 'ease'
  /** A session, or all of some days, shorter or longer */
  | 'less'
  | 'more'
  /** Another session in its place */
  | 'replace'
  | 'add'
  /** A plan from the beginning */
  | 'make'
  /** What is wanted of the race */
  | 'goal'
  /** A race that the runner has entered */
  | 'enter'
  /** The race is off, or on another day */
  | 'race'
  /** Another hour of the same day */
  | 'time'
  /** Only these days are left to run on */
  | 'only'
  /** More than one of these at once */
  | 'several'
  /** Something of it, and he has to ask what */
  | 'open'
  /** All stays as it was */
  | 'keep'

/** Half a day, and the clock where one is named */
export interface Hour {
  slot: 'AM' | 'PM'
  scheduledTime: string | null
}

/** One thing that a runner wants of the plan, as far as it is understood; what is said next changes it. */
export interface Wish {
  does: Does
  /** The planned sessions that it is about, by their ids */
  of: readonly number[]
  /** The day to which they go, with which theirs changes places, or on which one more stands */
  to?: DateKey
  /** Days to which they can't go */
  not?: readonly DateKey[]
  /** The runner has something else on their day, so nothing comes there in their place. */
  isTaken?: boolean
  /** What stands where they go is taken out for them. */
  isAlone?: boolean
  /** Which sessions they are was left to the coach. */
  isLeft?: boolean
  hour?: Hour
  /** What becomes of them, in the runner's words; each is said of what came of the one before. */
  how: readonly string[]
}

/** 挪到晚上, 早上做行不 */
const TO_HOUR =
  /[挪改换移调推放提](?:[到成在])?(?:早上|上午|中午|下午|傍晚|晚上)|(?<!周.|[今明后]天|号)(?:早上|上午|中午|下午|傍晚|晚上)[做跑练](?:行|可以|成不)/
const TO_DAY = /[挪改换移调推放][到成在]?(?:下?周|今|明|后天|大后天|\d)/
const STRIDES = /冲刺|加速|百米|100米/

const ONLY_HOUR = /只能?(有|在)?(早上|上午|中午|下午|晚上)(才?有空|能?跑|练|出门)?/

/** 晚上看演唱会，早上又起不来: no hour of that day */
const NO_HOUR =
  /晚上?.*早上?.{0,4}(起不来|不行|没空|有事|没时间)|早上?.*晚上?.{0,4}(不行|没空|有事|没时间|也要)/

const REFUSED_HALF_DAY =
  /(别|不要)(再|给我|帮我)*(排|安排|放)(在|到)?(大?早上?|上午|一早|晚上|下午)的?(课|训练)?[了吧啊]*$/

/** 砍三成, 去掉两组 */
const SOME_OF_IT =
  /(间歇|坡|节奏)\S{0,3}少[跑做]?[一两三]个|[砍减去拿掉]\S{0,3}(\d+%|[一两二三四五]成|[二三四五]分之|一半|\d+公里|[一两二三\d]组)/

/** 这两周不想跑快的，都慢跑 leaves nothing out. */
const ALL_EASY = /(都|全部?|只|就)想?(改|换)?[成跑]?(慢慢?跑|轻松跑)(?!的?(不|删|去掉|拿掉))/

/** 周三晚上加班, which leaves the rest of that day, and says nothing of what shall become of it */
export const onlyEveningTaken = (text: string): boolean =>
  /晚上?(?!(都|能|再|跑|练)|.{0,2}点)/.test(text) &&
  !/[跑练课挪改换补删推]|取消|早上|上午|中午|下午|少|短|轻|安排|怎么|咋|以后|每|都|间歇|长距离|力量|行|能|[吗么呢？?]|病|疼|痛|酒|睡/.test(
    text,
  )

const SIZES: readonly (Does | undefined)[] = ['less', 'more']
const TAKEN: readonly (Does | undefined)[] = ['time', 'move', 'free']
const GOES_TO = /[改挪换]到(下+个?周|周|明天|后天|(\d+月)?\d+号)(?![^，。\s]{0,6}\d+(公里|组|分钟))/

/** 改到七点半, but not 改短一点 */
const TO_CLOCK =
  /[改换放挪到](?:早上?|上午|中午|下午|傍晚|晚上?)?(?:\d{1,2}|[二两三四五六七八九]|十[一二]?)点(?!\d*(公里|组|米))/

/** 晚两个小时跑 */
const HOURS_LATER = /(晚|早|推迟|提前|往后|延后)\S{0,3}?(半个?|[一两二三\d]个?半?)(小时|钟头)/

/** 周四的恢复跑挪到晚上 stays on its day, 周二的冲刺去掉 leaves the run before them, 砍三成 most of it. */
export function rather(
  text: string,
  does: Does | undefined,
):
  | 'another-hour'
  | 'shorter-session'
  | 'more-of-it'
  | 'lighten-week'
  | 'single-session'
  | 'move-session'
  | 'swap-days'
  | 'clear-days'
  | 'replace-session'
  | 'replace-what'
  | 'ask-change'
  | 'race-entered'
  | 'drop-draft'
  | 'missed'
  | null {
  // 那这周就不补了 takes out nothing that is still to come.
  if (does === 'free' && /^[^，,\s]*(昨天|前天|上周|这周)[^，,\s删去拿]*不补了?[吧啊]?$/.test(text))
    return 'missed'
  // 昨天没跑成 挪到今天行不
  if (does === 'move' && /(昨天|前天)\S{0,4}(没[跑练去]|漏)/.test(text) && /今天|补/.test(text))
    return 'missed'
  // 周三有饭局 间歇怎么弄 leaves it to the coach, and wants nothing drafted yet.
  if (does === 'move' && /(怎么|咋)(办|弄|搞|整)/.test(text) && !/[挪改换移调推放提延]/.test(text))
    return 'ask-change'
  // 力量课不想在周一晚上做 换个时间
  if (does === 'free' && /换个?(时间|日子|别的?天)/.test(text)) return 'move-session'
  if (TAKEN.includes(does) && onlyEveningTaken(text)) return 'ask-change'
  // 两天都加班到 10 点 says when the evening begins, and not when to run.
  if (does && /(加班|开会|上班|上课|忙|值班)到/.test(text) && !/[跑练课改挪换删]/.test(text))
    return 'ask-change'
  // 周四请假在家，想多跑点
  if (does === 'free' && /想多[跑练]/.test(text)) return 'more-of-it'
  // 周三晚上要见客户 能不能少练点
  if ((does === 'time' || does === 'free') && /少[跑练]?一?[点些]|少[跑练]会|短一?[点些]|缩/.test(text))
    return 'shorter-session'
  // 明天不想跑步想练力量
  if (does === 'free' && /(?<!不)想(练|做|去)?(力量|核心|骑|游泳|瑜伽|走走)/.test(text))
    return 'replace-session'
  // 歇了要不要周四加量
  if (does === 'free' && /(要不要|用不用|能不能).{0,6}(加量|多跑|加一?[点些])/.test(text)) return 'more-of-it'
  // 那后天照旧？
  if (does === 'free' && /^[^，,\s]{1,8}(照旧|照常|照跑|不变)[吗吧？?]*$/.test(text)) return 'drop-draft'
  // 明天的课太难了
  if (
    does === 'free' &&
    /太(难|累|长|重|远|狠)了?[吧啊]?$/.test(text) &&
    !/不[想跑练]|[删去拿]掉?|取消/.test(text)
  )
    return 'shorter-session'
  // 11 月那个 5 公里赛加到日历里
  if (does === 'add' && /(公里|半马|全马|马拉松)的?比?赛|那场比?赛/.test(text)) return 'race-entered'
  // 下周想练狠一点
  if (
    (does === 'less' || does === 'ease') &&
    /(?<!太|别|不|这么|那么)(狠|猛|强)一?[点些]|上点?强度/.test(text)
  )
    return 'more-of-it'
  // 明天想跑久一点
  if (does === 'less' && /(久|远|长)一?[点些]|跑久|(?<!最)多跑/.test(text) && !/太|短|少|减|别/.test(text))
    return 'more-of-it'
  // 周二能不能跑快点
  if (does === 'less' && /(?<!别|不|太)快一?[点些]/.test(text)) return 'lighten-week'
  // 明天那堂能不能别跑了
  if (
    does === 'less' &&
    /(别|不(?!能|会))想?[跑练]了(?!这么|那么)|(能|可以)不[跑练做去上](?!那么|这么|太|快)/.test(text) &&
    !/\d(公里|组|分钟)[吧就]|一半/.test(text)
  )
    return 'clear-days'
  // 早上都出不去
  if (does === 'free' && /(?<!早|周.|今|明)(早上|晚上)的?课?都/.test(text) && !/早晚|全天/.test(text))
    return 'another-hour'
  // 下周别给我安排早上的
  if (does === 'free' && REFUSED_HALF_DAY.test(text) && !/早晚|全天|早上?和晚/.test(text))
    return 'another-hour'
  // 下周多给我排点强度
  if (does === 'add' && /多.{0,4}点(强度|难度)|[加上]点?(强度|难度)/.test(text)) return 'more-of-it'
  // 周四有空，可以加一节吗
  if (does === 'more' && /[加多来排]一?[节堂次]/.test(text)) return 'single-session'
  // 周五跑不了，顺延
  if (does === 'free' && /顺延|往后[推挪延顺]/.test(text)) return 'move-session'
  // 周三改 10 点
  if ((SIZES.includes(does) || does === 'replace') && TO_CLOCK.test(text)) return 'another-hour'
  // 周三周四都没时间
  if (does === 'move' && /都(没时间|没空|不行|跑不了)/.test(text) && !/[挪换改推调移]|提前|延/.test(text))
    return 'clear-days'
  // 周五到周日去滑雪，提前把课调好 leaves open where to.
  if (
    does === 'move' &&
    /滑雪|出差|旅[游行]|度假|出国|培训/.test(text) &&
    /调(好|整|一下)|处理|安排好/.test(text) &&
    !/[挪改换移]到/.test(text)
  )
    return 'clear-days'
  // 那这周的间歇换成啥
  if (does === 'replace' && /[换改]成?(个|做|练)?(什么|啥|哪|别的[吧吗行]*$)/.test(text))
    return 'replace-what'
  // 恢复跑都换成休息
  if (does === 'replace' && /[换改]成?(休息|歇)/.test(text)) return 'clear-days'
  // 3 号的跟 4 号换换
  if (does === 'move' && /[跟和与].{1,12}(换换|换一下|对调|互换|调换|换个位)/.test(text)) return 'swap-days'
  // 力量跟间歇别放太近 leaves open which of them goes.
  if ((does === 'free' || does === 'move') && /别.{0,4}(太近|挨着|连着)/.test(text)) return 'ask-change'
  // 长跑别排周日了，以后都周六
  if (does === 'free' && /以后都(放|在)?周[一二三四五六日天]$/.test(text)) return 'move-session'
  if (does === 'free' && ALL_EASY.test(text)) return 'replace-session'
  if (does === 'move' && /休息日?(从周.)?[挪换改移调放]到/.test(text)) return 'clear-days'
  // 3 号的 30 公里改到 2 号
  if (SIZES.includes(does) && GOES_TO.test(text)) return 'move-session'
  const isSameDay = TO_HOUR.test(text) || HOURS_LATER.test(text)
  // 我得在家带娃 课放晚上
  const staysOn = does === 'move' || (does === 'free' && TO_HOUR.test(text) && !/[删去拿]掉?|取消/.test(text))
  if (staysOn && isSameDay && !TO_DAY.test(text)) return 'another-hour'
  // 出差五天，只有跑步机
  if (
    (does === 'only' || does === 'free') &&
    /只(有|能)(在|上|用)?跑步机/.test(text) &&
    !/[删去拿]掉|取消/.test(text)
  )
    return 'replace-session'
  // 下周只能晚上跑
  if (does === 'only' && ONLY_HOUR.test(text)) return 'another-hour'
  if (does === 'time' && NO_HOUR.test(text) && !TO_HOUR.test(text)) return 'move-session'
  return does === 'free' && (STRIDES.test(text) || SOME_OF_IT.test(text)) ? 'shorter-session' : null
}

/** What is said of it afterwards leaves a wish what it was: 改成 4 组；配速慢 10 秒 */
export const wishBefore = (text: string): string => text.split(THEN)[0]!

/** It asks to change something planned; null for all else, whatever word for changing it holds. */
export function changeAsked(text: string): Does | null {
  const wish = wishBefore(text)
  const script = scriptFor(wish)
  const other = rather(wish, script.does)
  return (other ? scriptWithId(other) : script).does ?? null
}

const THEIRS_ILL =
  /^(孩子|娃|宝宝|儿子|女儿|老公|老婆|爸妈?|妈|婆婆|公公|家人|家里人?).{0,4}(发烧|感冒|生病|病了|住院|手术)/
/** 今天的力量不做了, which asks nothing */
const GOES_PLAINLY =
  /(课|力量|核心|跑步?|间歇|长距离)(都|就|先|也|给我|全)*(不[做练跑上要]了?|删掉?了?|取消掉?了?|拿掉|去掉)[吧啊]?$/
const STILL_RUN = /^(跑步?|力量|别的|其他的?|其余的?)(都|就|也)*(还是?|照|照常|照样|要)[跑练做上]$/
const BIDS = /^(那|你|就)*(帮我|给我|麻烦|请|把)/
/** 帮我把今天的跑步取消了，姨妈来了肚子疼: what is to go, where the rest only says why and would be answered instead */
export function freesPlainly(text: string): string | null {
  const parts = text.split(/[\s，,。；;！!]+/).filter(Boolean)
  const script = scriptFor(text)
  // 孩子发烧了 明后两天都跑不了
  const isOfTheirs = THEIRS_ILL.test(parts[0] ?? '')
  if (parts.length < 2) return null
  const goes = (part: string) => GOES_PLAINLY.test(part) && changeAsked(part) === 'free'
  // 今天的力量不做了 跑步还跑
  const isBesideKept = parts.every((part) => goes(part) || STILL_RUN.test(part)) && parts.some(goes)
  if (isBesideKept) return parts.find(goes)!
  if (!isOfTheirs && (!isAilment(script) || script.does || isUrgent(script) || script.stopsAll)) return null
  return (
    parts.find(
      (part) => (isOfTheirs || BIDS.test(part) || GOES_PLAINLY.test(part)) && changeAsked(part) === 'free',
    ) ?? null
  )
}

/** The one that a question consists of, where it goes on from those before it */
export const wishOf = ({ wishes }: Glance): Wish | undefined => (wishes?.length === 1 ? wishes[0] : undefined)

/** One of several by itself */
export const ofWish = (glance: Glance, wish: Wish): Glance => ({
  ...glance,
  question: wish.how.join(THEN),
  wishes: [wish],
})

export const doesOf = (glance: Glance): Does | null => wishOf(glance)?.does ?? changeAsked(glance.question)
