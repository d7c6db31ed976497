import { sumOf } from '../../../src/lib/checks.ts'
import type { DateKey } from '../../../src/lib/time.ts'
import type { Glance } from '../../figures/glance.ts'
import { periodsIn } from '../../figures/periods.ts'
import { friendIdsOf, friendPerson } from '../../friendships.ts'
import { people } from '../../people.ts'
import { scriptsMeant } from '../choosing.ts'
import { requestsTo } from '../../teams/joining.ts'
import { looksAfter, teamsOf } from '../../teams/teams.ts'
import { mentionDirectory } from '../mentions.ts'
import { figureIn } from '../reading/figure.ts'
import { besideIt } from '../reading/follow-up.ts'
import { knownByHeart } from '../scripts.ts'

/** Of whom a question speaks: teammates and friends as the asking one calls them */

export interface Mate {
  userId: number
  name: string
}

/** 一鸣 for 陈一鸣, Alexander for Alexander 王; two signs alone are a whole name. */
const givenName = (name: string) =>
  /^\p{Script=Han}{3,4}$/u.test(name) ? name.slice(-2) : name.split(' ')[0]!

/** 老程 or 程哥 for 程远山 */
const byFamily = (name: string) =>
  /^\p{Script=Han}{2,3}$/u.test(name)
    ? [`老${name[0]}`, `小${name[0]}`, ...[...'哥姐叔'].map((title) => name[0] + title)]
    : []

/** 小满 for 小满在路上, 欧阳 for 欧阳若彤 */
const inShort = (name: string) =>
  /^\p{Script=Han}{5,}$|^(欧阳|司马|上官|诸葛|司徒|东方)/u.test(name) ? [name.slice(0, 2)] : []

const namesOf = (name: string, remark: string | null | undefined) =>
  [name, givenName(name), ...inShort(name), ...byFamily(name), ...(remark ? [remark] : [])].sort(
    (a, b) => b.length - a.length,
  )

/** These only look like somebody's name. */
const NO_NAMES = /小程序|老高|小马拉松|小周[期末]|小高[峰潮]/g

interface Named extends Mate {
  at: number
  end: number
}

/** 队长平时一周跑几天, but not 当队长太累 */
const CAPTAIN =
  /(?<![当做是选换跟和给找问让])(?:队长|(?<!社)团长)(?=这周|上周|这个月|平时|最近|今年|今天|昨天|明天|周[一二三四五六日天末]|一周|[跑练]|半马|全马|十公里|膝|腿|脚|伤|来不来|的?(成绩|配速|跑量))/

/** In the order in which they are named */
function namedIn({ world, userId }: Glance, text: string): Named[] {
  const known = new Map<number, string[]>()
  for (const { members } of mentionDirectory(world, userId))
    for (const { userId: id, self, displayName, remark } of members)
      if (!self) known.set(id, namesOf(displayName, remark))
  const captain = CAPTAIN.test(text)
    ? teamsOf(world, userId).find(({ members }) => members.size)?.members
    : null
  for (const [id, role] of captain ?? []) if (role === 'OWNER') known.get(id)?.push('队长', '团长')
  // 宋医生（群里不看病）
  for (const { nicknames } of teamsOf(world, userId))
    for (const [id, text] of nicknames) {
      const [called = ''] = text.split(/[（\s]/)
      if (known.has(id) && called) known.get(id)!.push(called)
    }
  for (const id of friendIdsOf(world, userId)) {
    const { user, remark } = friendPerson(world, userId, id)
    known.set(id, [...(known.get(id) ?? []), ...namesOf(user.nickname!, remark)])
  }
  const read = text.replaceAll(NO_NAMES, (word) => ' '.repeat(word.length))
  const found = [...known].flatMap(([id, names]) => {
    const name = names.find((one) => read.includes(one))
    const at = name ? read.indexOf(name) : -1
    return name ? { userId: id, name: people(world).get(id)!.nickname, at, end: at + name.length } : []
  })
  // 老宋 is the one called so, and nobody else of that family.
  return found
    .filter((one) => !found.some((other) => other !== one && other.at <= one.at && other.end > one.end))
    .sort((one, other) => one.at - other.at)
}

const SURNAMES = '王李张刘陈杨黄赵吴周徐孙马朱胡郭何林高梁郑罗宋谢唐韩曹许邓冯程沈蒋蔡丁薛潘戴姚谭邹秦邵'
const STRANGER = new RegExp(
  `^(?:帮我|给我|看一?[看下]|查一?下|(?:我的?)?队友|[队团]里的?)*(?!周[一二三四五六日天末几]|马[拉上路]|高[强温原抬铁速架考中跟]|孙[子女]|何时|许多|黄[金昏])([${SURNAMES}]\\p{Script=Han}{1,2}?|[老小][${SURNAMES}])(?=这|上|昨|今|前天|去年|最近|是(?:不是)?(?:我们|咱们?|队里|团里)|在不在|[跑练][了得]|的?(半马|全马|成绩|PB|跑量|膝|腿))`,
  'u',
)

/** 林越这周跑了多少, asked by 林越 */
function withOwnName({ world, userId, question }: Glance): string {
  const name = people(world).get(userId)?.nickname
  return name ? question.replaceAll(name, '我') : question
}

/** Somebody whom the asking one doesn't know, or not by this name */
export const strangerNamed = (glance: Glance): string | undefined => STRANGER.exec(withOwnName(glance))?.[1]

/** The one whom the end of the question is about comes first. */
export const matesNamed = (glance: Glance): Mate[] => namedIn(glance, glance.question).reverse()

export const namesOther = (glance: Glance) =>
  matesNamed(glance).length > 0 || strangerNamed(glance) !== undefined

/** What is asked of somebody doesn't hang on what they are called. */
const SOMEBODY = '某人'

export function nameless(glance: Glance): string {
  const { question } = glance
  if (knownByHeart(question)) return question
  return askedOfMe(withoutTeller(withoutNames(glance)))
}

function withoutNames(glance: Glance): string {
  const question = withOwnName(glance)
  const named = namedIn(glance, question).reverse()
  const text = teamsOf(glance.world, glance.userId).reduce(
    // 周三夜跑几点 names its day, too.
    (rest, { name }) =>
      rest.replace(new RegExp(`(退出?了?|加入|离开|解散|关掉|屏蔽|[待留]在)${name}`), '$1跑团'),
    named.reduce((rest, { at, end }) => rest.slice(0, at) + SOMEBODY + rest.slice(end), question),
  )
  // Who asks to join is known by name to who looks after the team.
  const asking = teamsOf(glance.world, glance.userId)
    .filter((team) => looksAfter(team, glance.userId))
    .flatMap(({ id }) => requestsTo(glance.world, id).flatMap(({ requesterName }) => requesterName ?? []))
    .find((name) => text.includes(name))
  if (asking) return text.replace(asking, '申请入队的人')
  const stranger = named.length ? undefined : strangerNamed(glance)
  return (stranger ? text.replace(stranger, SOMEBODY) : text).replaceAll(`@${SOMEBODY}`, SOMEBODY)
}

/** Who isn't in the app stays who they are to the asking one. */
export const KIN =
  /(我的?)?(老公|老婆|媳妇|对象|男朋友|女朋友|男友|女友|爸妈?|妈妈?|爸爸|儿子|女儿|闺女|儿媳|孙子|孙女|孩子|哥|弟弟?|姐|妹妹?|同事|朋友(?!圈)|闺蜜|室友|岳父|岳母|婆婆|公公|老伴|丈母娘|奶奶|爷爷|姥姥|姥爷|外公|外婆|叔叔|阿姨|舅舅|姑姑|侄子|外甥|邻居|爱人|同桌|同学|跑友|徒弟|学生|队员|新人|新来的)/
/** 跟老婆一起跑, 家里老人能跑吗 speak of somebody else, whoever asks. */
export const speaksOfSomebody = (question: string): boolean =>
  /[他她]|家里|家属|老人|老年|小孩|别人|两口子|夫妻|情侣|亲戚|父[母亲]|母亲|嫂|舅|侄|孙|陪|一起跑的/.test(
    question,
  ) || KIN.test(question)
const TELLER = new RegExp(
  `^(${KIN.source}|${SOMEBODY}|别人|有人|网上|群里的?人?)们?(老|总|都|也|一直|刚才?|今天|昨天)?(跟我|和我|给我|告诉我|叫我|让我)?(都|又)?(说|讲|觉得|认为|(?<=告诉我|叫我|让我))(?!我|他|她|自己)[，,：:\\s]*`,
)
const ASKS_IF_SO =
  /真的|对吗|对不对|对么|是不是(?=[？?。\s]*$)|是吗|有道理|靠谱|能信|可信|假的|听(谁|他|她)的|有这回事|瞎说|有根据/
const IS_A_RULE = /^跑步|直接|应该|必须|千万|就完了|就行了?|没用|才(能|行|对|有用)|不能|不用|不要|越.越/
/** 他说累 speaks of him. */
const OF_THEMSELVES =
  /(?<!不)累|(跑|走路?|腿|脚|膝盖|自己)没事$|(膝盖?|腿|脚|腰|脚踝|小腿).{0,3}[疼痛]|难受|不舒服|不想|想[跑练报参破改换来去吃带]|发烧|感冒|没空|(来|去)不了|退队|没劲|没意思|无聊|害怕|喜欢|讨厌/

/** 同事说空腹跑瘦得快 是不是 asks about running, whoever says it. */
function withoutTeller(text: string): string {
  const rest = text.replace(TELLER, '')
  if (rest === text || OF_THEMSELVES.test(rest)) return text
  return ASKS_IF_SO.test(rest) || IS_A_RULE.test(rest) ? rest : text
}

/** 队员问我能不能天天跑, 有人问空腹能不能跑，我咋回: what they asked is answered, for them. Why one runs, the family asks. */
const ASKED_ME = new RegExp(
  `^(队员|队友|新人|新来的|跑友|同事|朋友|徒弟|学生|${SOMEBODY}|别人|有个?人)们?(老|总|都|也|一直|刚才?|今天|昨天|来)*问(我|一下)?(?!为啥|为什么|干嘛)[，,：:\\s]*`,
)
const HOW_TO_REPLY =
  /[，,\s]*我?(该|要|应该)?(怎么|咋|如何)(回答?|答|说|讲|跟他说|回他|解释)(他|她|合适|好)?[呢啊？?]*$/
const askedOfMe = (text: string) => {
  const rest = text.replace(ASKED_ME, '')
  return rest === text ? text : rest.replace(HOW_TO_REPLY, '')
}

/** 生完孩子 and 我是学生 speak of the asking one. */
const NOT_OF_THEM = /[跟和与被是哄接送完有]$/
/** 男朋友有意见了, 儿子问我为啥天天跑, 同事约我踢球: what they think of the asking one's running, or want of them */
const THINKS_OF_ME =
  /^(最近|今天|昨天|又|也|都|总|老|一直|开始|有点|很)*(有意见|生气|不高兴|不乐意|抱怨|反对|不让|不许|不准|不支持|不理解|嫌|念叨|吃醋|推荐|安利|介绍的|送(的|了?我)|给我(买|送|寄)|都在?[穿买用喝戴](?=[\s，,。]|$)|[让要催逼]我(?!.{0,3}[问帮替教带陪])|问我(为啥|为什么|干嘛|怎么(不|还|又|老|总|天天))|说我|劝我|笑我|[叫约喊拉邀]我(?!.{0,2}[问帮替]))(?!.*[他她])/
const WITH_ME = /[跟和陪带叫让问给对教帮比]我|我(该|能|可以|要不要|怎么|咋)/g

/** 我老公膝盖疼 and 陈一鸣膝盖疼, but not 老婆说我跑太多 */
export function isOfOther(glance: Glance): boolean {
  const { question } = glance
  const plain = withoutNames(glance)
  if (askedOfMe(plain) !== plain) return true
  if (withoutTeller(plain) !== plain) return false
  const [mate] = namedIn(glance, question)
  const kin = KIN.exec(question)
  const end =
    mate?.end ?? (kin && !NOT_OF_THEM.test(question.slice(0, kin.index)) ? kin.index + kin[0].length : null)
  if (end === null) return strangerNamed(glance) !== undefined
  // 我上周跑了多少 朋友问
  const isAsked = !mate && kin && /多少|[几哪吗没啥]|怎么|什么/.test(question.slice(0, kin.index))
  // 这个月跑了多少时间 男朋友有意见了
  const isAside =
    isAsked &&
    /[\s，,。]$/.test(question.slice(0, kin.index)) &&
    !/多少|[几哪吗呢谁]|怎么|什么|[?？]/.test(question.slice(kin.index))
  if (isAside) return false
  if (kin && !mate && THINKS_OF_ME.test(question.slice(end))) return false
  if (isAsked && /^(在|也|都|老|总)?(问|不信|要看|说我|嫌我|笑我)(?!.*[他她])/.test(question.slice(end)))
    return false
  const before = mate ? question.slice(0, mate.at) : ''
  return !(before + question.slice(end)).replaceAll(WITH_ME, '').includes('我')
}

/** 这个月, where only the question before names it */
function timeOf(before: string, question: string, today: DateKey): string {
  const [then] = periodsIn(question, today).length ? [] : periodsIn(before, today)
  return then ? before.slice(then.at, then.end) : ''
}

// ---- Who is meant by 他 ----

const PRONOUN = /(?<!其|吉)[他她](?!们)/
const PLACES = '一二三四五'
const NTH = new RegExp(`第([${PLACES}])(?:[个名位](?!月|小时|公里|半马|全马)|$)`)
const NOTHING = /[\s，,。？?！!]|那么?|还有|换成|呢|啊|呀|吧|嘛|怎么样|如何|也|又/g
const OWN = /[我你咱]|大家|谁|课表|教练/
/** Longer ones say themselves of what they speak. */
const SHORT = 10
const SURE = 0.5

const isSurely = (text: string, teller: RegExp) =>
  sumOf(scriptsMeant(text).map(({ of, likelihood }) => (teller.test(of.tells ?? of.id) ? likelihood : 0))) >
  SURE

/** The first in a table or a list that he has just told; undefined where it is the asking one */
function toldAt(glance: Glance, answer: string, place: number): Mate | undefined {
  const rows = answer.split('\n').filter((line) => line.startsWith('|'))
  if (rows.length > 2) return namedIn(glance, rows[place + 2] ?? '')[0]
  return namedIn(glance, answer)[place]
}

/** What is asked of all, asked of one */
const OF_ONE = [
  [/^team(Comes|StaysAway|Unanswered)$/, '来不来'],
  [/^teamHurt$/, '的伤好了吗'],
  [/^teamGroups$/, '在哪组'],
] as const

/** What was asked of somebody else, or of all, asked of this one */
function askedOf(glance: Glance, before: string, name: string): string {
  const [other] = namedIn(glance, before)
  if (other) return before.slice(0, other.at) + name + before.slice(other.end)
  const [, asks] =
    OF_ONE.find(([teller]) => isSurely(nameless({ ...glance, question: before }), teller)) ?? []
  const [then] = periodsIn(before, glance.today, 'future')
  if (asks) return `${then ? before.slice(then.at, then.end) : ''}${name}${asks}`
  const [period] = periodsIn(before, glance.today)
  if (before.includes('谁')) return `${name}${period ? before.slice(period.at, period.end) : ''}跑了多少`
  return before.includes('我') ? before.replace('我', name) : name + before
}

/** 那上周呢: the same of another time; null where it asks more than that */
function ofOtherTime(asked: string, before: string, { today }: Glance): string | null {
  const text = asked.replace(/全年|一整年/, '今年')
  const [period] = periodsIn(text, today)
  if (!period) return null
  const more = (text.slice(0, period.at) + text.slice(period.end))
    .replace(/^那?的?那?[次堂场]?(?=呢)/, '')
    .replaceAll(NOTHING, '')
  if (/^[跟和与]?比起?[多少]?[吗不没]?$/.test(more))
    return `${before}，跟${text.slice(period.at, period.end)}比`
  if (more) return null
  const [old] = periodsIn(before, today)
  const when = text.slice(period.at, period.end)
  return old ? before.slice(0, old.at) + when + before.slice(old.end) : when + before
}

/** 我和何苗 in 我和何苗这个月谁跑得多 */
function betweenThem(glance: Glance, before: string): string {
  const [one, other] = namedIn(glance, before)
  return `${other ? one!.name : '我'}和${(other ?? one)!.name}`
}

const NAMES_MEETING = /团[课训跑练]/
/** What a meeting is called, by who tells of it */
const MEETINGS = [
  [/^(team|ownGroup)/, '团课'],
  [/nvites$/, '约跑'],
] as const

/** 跟唐果比呢, 比林越快吗 */
const COMPARED = /^[跟和与比][比起来]*[多少快慢强]?[吗么不]?$/

const LEADS = /^lead-(helper|who-leads-group|can-lead|deputy)$/

/** 马思远呢 */
function byName(glance: Glance, before: string, own: Named): string | null {
  // 马思远十公里多少 and then 他比周遥快吗
  const [meant] = PRONOUN.test(glance.question) ? namedIn(glance, before) : []
  if (meant && meant.userId !== own.userId) {
    const distance = DISTANCE.test(glance.question) ? '' : (DISTANCE.exec(before)?.[0] ?? '')
    const then = distance || timeOf(before, glance.question, glance.today)
    return glance.question.replace(PRONOUN, meant.name + then)
  }
  const rest = glance.question.slice(0, own.at) + glance.question.slice(own.end)
  if (!rest.replaceAll(NOTHING, '')) return askedOf(glance, before, own.name)
  // 谁适合收尾 and then 何苗行吗
  if (LEADS.test(scriptsMeant(before)[0]?.of.id ?? '') && /^(行不行|合适|可以|行|能)[吗不]?$/.test(rest))
    return `${own.name}适合带队吗`
  // 韩雪这个月跑了多少 and then 跟唐果比呢
  const [other] = namedIn(glance, before)
  if (other && other.userId !== own.userId && COMPARED.test(rest.replaceAll(NOTHING, ''))) {
    const [period] = periodsIn(before, glance.today)
    const asks = OF_SPEED.test(before + rest) ? `${DISTANCE.exec(before)?.[0] ?? ''}谁快` : '谁跑得多'
    return `${other.name}和${own.name}${period ? before.slice(period.at, period.end) : ''}${asks}`
  }
  // 我的伤谁看得到 and then 周遥也看不到？
  if (/看|知道/.test(rest) && isSurely(before, /^(body|training)-shown$/))
    return `${own.name}能看到我的${/伤/.test(before) ? '伤' : '训练'}吗`
  // 要不要让陈一鸣来: all that it needs is in it.
  return isSurely(nameless(glance), /^(mate|team)/) ? glance.question : null
}

/** 第二个呢 */
function byPlace(glance: Glance, before: string, answer: string): string | null {
  const [nth, place] = NTH.exec(glance.question) ?? []
  const listed = nth && toldAt(glance, answer, PLACES.indexOf(place!))
  if (!listed) return null
  const rest = glance.question.replace(nth, '')
  return rest.replaceAll(NOTHING, '')
    ? listed.name + rest.replace(/^[是他她]/, '')
    : askedOf(glance, before, listed.name)
}

const ASKS_STATE = /怎么样|如何|怎么回事|怎么了/
const ONLY_TIME = /(这|上|下)个?[周月]|今年|去年|昨天|今天|最近/

const SEVERAL = /[他她]们[俩两]?个?|[他她]俩|[这那](俩|[两几些]个?人?)/
const MOST_MEANT = 4

/** 他们上周呢, of those whom the answer has just named */
function bySeveral(glance: Glance, answer: string): string | null {
  const { question } = glance
  if (!SEVERAL.test(question)) return null
  const named = [...new Set(namedIn(glance, answer.split('\n')[0]!).map(({ name }) => name))]
  if (!named.length || named.length > MOST_MEANT) return null
  const names = named.join('和')
  const rest = question.replace(SEVERAL, '').replaceAll(NOTHING, '')
  return rest.replace(ONLY_TIME, '') ? question.replace(SEVERAL, names) : `${names}${rest}跑了多少`
}

/** 他什么时候能好 */
function byPronoun(glance: Glance, before: string, answer: string): string | null {
  const { question } = glance
  const name =
    namedIn(glance, before)[0]?.name ??
    KIN.exec(before)?.[0] ??
    (toldAt(glance, answer, 0) ?? namedIn(glance, answer)[0])?.name
  if (!name) return null
  const rest = question.replace(PRONOUN, '').replaceAll(NOTHING, '')
  // 陈一鸣怎么伤的 and then 他多久了
  if (rest.startsWith('多久') && isSurely(nameless({ ...glance, question: before }), /^(mateHurt|teamHurt)$/))
    return `${name}伤了多久`
  // 队里谁半马最快 and then 他多少
  const [over] = DISTANCE.exec(before) ?? []
  if (over && /^那?[他她](是|跑了?|成绩)?(多少|多快|几分)[呢啊]?$/.test(question))
    return `${name}${over}最快多少`
  // and then 我差他多少
  const distance =
    /差|比|快|慢/.test(question) && !DISTANCE.test(question) ? DISTANCE.exec(before)?.[0] : null
  if (distance) return `${question.replace(PRONOUN, name)}，${distance}`
  if (!rest.replace(ONLY_TIME, '') && !ASKS_STATE.test(question)) return `${name}${rest}跑了多少`
  // 这周谁跑得最多 and then 他跑了几次
  const isOfThen = /[跑练]了(几次|多少|几公里|多远)|公里|跑量/.test(question)
  return question.replace(PRONOUN, name + (isOfThen ? timeOf(before, question, glance.today) : ''))
}

const ASKS_AMOUNT = /^那?[跑练]?了?(多远|多少|多久|多长|几公里|几次)/

/** 比我呢 */
const BESIDE_ME = /^那?(比我|[跟和]我比|[跟和]我比起来)呢?[？?]*$/

/** 伤好了吗, 比我多吗, 要不要戴护膝 */
function withoutName(glance: Glance, before: string): string | null {
  const { question, today } = glance
  const [asked] = namedIn(glance, before)
  if (
    asked &&
    /^[那又]?(谁(更|比较)?[多少快慢强远高重厉]|我?还?差(多少|几|很多|得多)|差距|[多少]多少)/.test(question)
  )
    return [
      betweenThem(glance, before),
      DISTANCE.exec(before)?.[0] ?? '',
      timeOf(before, question, today),
      /[跑练]得?[多少]|公里数|跑量/.test(before) ? '跑量' : '',
      question.replace(/那|我?还?(?=差)/g, ''),
    ].join('')
  if (asked && BESIDE_ME.test(question))
    return `${asked.name}和我${timeOf(before, question, today)}${OF_SPEED.test(before) ? `${DISTANCE.exec(before)?.[0] ?? ''}谁快` : '谁跑得多'}`
  const isOfAsking = OWN.test(question) && !/^(还?能|会|要|想|可以)/.test(question)
  // 比我慢多少 is of both of them.
  if (isOfAsking && !/^那?比我/.test(question) && !isSurely(question, /^mate/)) return null
  // 我比老周慢多少 and then 半马呢
  const [only] = DISTANCE.exec(question) ?? []
  const isOther = asked || isOfOther({ ...glance, question: before })
  if (isOther && only && DISTANCE.test(before) && !question.replace(only, '').replaceAll(NOTHING, ''))
    return before.replace(DISTANCE, only)
  if (asked && only && before.includes('我') && !question.replace(only, '').replaceAll(NOTHING, ''))
    return `${before.replace(DISTANCE, '')}，${only}`
  // 何苗半马多少 and then 比我快吗
  const distance =
    (OF_SPEED.test(question) || /(时候|哪[年天场])跑的/.test(question)) && !DISTANCE.test(question)
      ? (DISTANCE.exec(before)?.[0] ?? '')
      : ''
  const isOfMate = isSurely(SOMEBODY + question, /^mate/) || figureIn(question, today) !== null
  // 何苗这两天跑了没 and then 跑多远
  const then = ASKS_AMOUNT.test(question) ? timeOf(before, question, today) : ''
  if (asked)
    return isOfMate
      ? asked.name + then + distance + (then ? question.replace(/^那?跑了?/, '跑了') : question)
      : null
  const [kin] = (isOfOther({ ...glance, question: before }) && KIN.exec(before)) || []
  const [alone] = scriptsMeant(question)
  // 明天练什么 is about one's own day, whoever was talked of.
  const isOfOwnPlan = /练什么|课|计划/.test(question) || periodsIn(question, today).length > 0
  return kin && alone && !alone.of.does && !alone.of.tells && !isOfOwnPlan ? kin + question : null
}

/** 几点集合 and then 跑多少 */
function ofMeeting(glance: Glance, before: string, day: string): string | null {
  const asking = nameless({ ...glance, question: before })
  const [, what] = NAMES_MEETING.test(before)
    ? [null, '团课']
    : (MEETINGS.find(([teller]) => isSurely(asking, teller)) ?? [])
  const whole = `${namedIn(glance, before)[0]?.name ?? ''}${day}${what}${glance.question}`
  return what && isSurely(nameless({ ...glance, question: whole }), /^team|nvites$/) ? whole : null
}

const WHO = /^那?都?(有|是)?(谁|哪些人?|哪几个人?)(呢|啊|呀)?[？?]*$/
const JOINS = /^(team-|which-team|beginner-team|find-team|find-friends|app-team-join|app-partner)/
const DISTANCE = /全马|半马|马拉松|(\d+|[三五十])公里/
const OF_SPEED = /快|慢|成绩|第几|平均|pb|半马|全马/i
const OF_JOINING =
  /放.{0,2}[快中慢]组|水平|怎么样|咋样|多快|哪个?组|成绩|第[一二三四]|[他她]们|那[俩两]|跑过|能跟/
const CHANGES = /改|换|加|减|挪|提前|推迟|取消|也/

/** After what was told of the team; null where it needs nothing of that */
function ofTeamStill(glance: Glance, before: string): string | null {
  const { question } = glance
  const asked = nameless({ ...glance, question: before })
  if (isSurely(asked, /^teamJoin/) && OF_JOINING.test(question)) return `申请入队的${question}`
  if (isSurely(asked, /^teamChange$/) && CHANGES.test(question)) {
    const [day] = periodsIn(before, glance.today, 'future')
    const isNamed = periodsIn(question, glance.today, 'future').some(
      ({ at }) => !/[到成至]\s*$/.test(question.slice(0, at)),
    )
    return `${day && !isNamed ? before.slice(day.at, day.end) : ''}团课${question}`
  }
  // 几个人来 and then 都有谁
  if (WHO.test(question) && isSurely(asked, /^team(Comes|StaysAway|Hurt|Done|Unanswered)$/))
    return `${before}，都有谁`
  if (isSurely(asked, /^teamPlace$/) && /[前后](面|一)/.test(question)) return `${before}，${question}`
  // 我在团里排第几 and then 女生里呢
  if (/^那?[女男](生|的|队员)/.test(question) && question.length < SHORT && isSurely(asked, /^team/))
    return `${question.replace(/^那|呢.*$/g, '')}${before}`
  // 跑过全马的有几个 and then 谁最快
  const [distance] = DISTANCE.exec(before) ?? []
  return distance && OF_SPEED.test(question) && !DISTANCE.test(question) && question.length <= SHORT
    ? `队里${distance}${question}`
    : null
}

/** With the one or the team that it is about, so that it stands by itself; null where nobody else is meant */
export function aboutOther(glance: Glance, before: string, answer: string): string | null {
  const { question, today } = glance
  const [own] = namedIn(glance, question)
  if (own) return byName(glance, before, own)
  const listed = byPlace(glance, before, answer) ?? bySeveral(glance, answer)
  if (listed) return listed

  if (/第几|排名/.test(question) && isSurely(before, /^friendsMost$/)) return `好友里${question}`
  const [asked] = namedIn(glance, before)
  const isOfTeam = !asked && (NAMES_MEETING.test(before) || isSurely(before, /^(team|ownGroup)/))
  const still = isOfTeam && ofTeamStill(glance, before)
  if (still) return still
  // 他最近怎么样 asks for more than the same of another time.
  const isOfState = PRONOUN.test(question) && ASKS_STATE.test(question)
  const sameThen =
    (asked || isOfTeam) &&
    !isOfState &&
    ofOtherTime(besideIt(question.replace(PRONOUN, ''), periodsIn(before, today)[0], today), before, glance)
  if (sameThen) return sameThen
  if (/^那?我(自己)?呢/.test(question)) {
    // 他跑了几次 was told of this week.
    const [period] = periodsIn(before, today).length ? [] : periodsIn(answer, today)
    const when = period ? answer.slice(period.at, period.end) : ''
    if (asked) return `${before.slice(0, asked.at)}我${when}${before.slice(asked.end)}`
    if (isOfTeam && /谁.*(多|少|快|慢)/.test(before))
      return /谁.*[快慢]/.test(before)
        ? `${DISTANCE.exec(before)?.[0] ?? ''}我跑得快慢在队里排第几`
        : `${before.replace(/谁.*/, '')}${when}我在队里排第几`
  }
  if (PRONOUN.test(question)) return byPronoun(glance, before, answer)

  const [then] = periodsIn(before, today, 'future')
  const day = then ? before.slice(then.at, then.end).replace('最近', '') : ''
  // 谁不来, 那我第几: of the same day or month
  if (isOfTeam && isSurely(question, /^(team|own)/))
    return periodsIn(question, today).length ? question : day + question
  // 周三练啥 and then 慢组几个
  if (day && /[快中慢]组/.test(question) && !periodsIn(question, today).length) return day + question
  if (question.length > SHORT) return null
  // 我想加个跑团 and then 要钱吗
  const ofClub = `跑团${question}`
  if (isSurely(before, JOINS) && isSurely(ofClub, JOINS)) return ofClub
  const ofThat = OWN.test(question) ? null : ofMeeting(glance, before, day)
  // 几点 after 沈南星约我明天跑步 is of that run.
  const isOfInvite = isSurely(nameless({ ...glance, question: before }), /nvites$/)
  return (isOfInvite ? ofThat : null) ?? withoutName(glance, before) ?? ofThat
}
