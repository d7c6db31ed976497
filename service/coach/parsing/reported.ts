/** Leaves out what a message mentions but doesn't report. */

const CLAUSE = '[^\\s，。！？,]*'

/** 不疼, 也没麻 */
const DENIED =
  /(也|都|又|并)?(不|没有?)(怎么|太|觉得|什么)?(胸口?|头|腿)?(疼|痛|闷|晕|麻|肿|烫|发热|发烧|喘|慌|红|青|黑|难受|吐|出血|[尿咳]血|血尿|瘸|一瘸一拐|心脏病|高血压|哮喘|骨折)/g
export const withoutDenied = (text: string): string => text.replaceAll(DENIED, '')

/** 怎么预防中暑; but not 诊断 … 避免剧烈运动 */
const PREVENTED = new RegExp(
  `(?<![^\\s，。！？,])(?!医|大夫|诊断)${CLAUSE}(预防|避免|防止|怎么防)${CLAUSE}`,
  'g',
)
/** 会不会晕, 怕心慌, 如果晕倒了, 听说有人晕倒. 跑完胸闷会不会有事 does report 胸闷. */
const SUPPOSED = new RegExp(
  `(会不会|会(?=.{1,6}吗)|(?<!不)怕(?!是)|担心|万一|如果|要是|为什么(有的?人|会)|听说|新闻|梦见|引起|导致)${CLAUSE}`,
  'g',
)
export const withoutSupposed = (text: string): string =>
  text.replaceAll(PREVENTED, '').replaceAll(SUPPOSED, '')

/** 去年膝盖疼过, 得过肺炎, 感冒早就好了; but 去年伤过的膝盖今天有点疼 is of now, except for its beginning. */
const LONG_AGO = new RegExp(
  `${CLAUSE}((去年|前年|[年月]前|以前|小时候|年轻|高中|学的?时|上个?月)${CLAUSE}过(的|${CLAUSE})|[早前]就?好${CLAUSE})`,
  'g',
)

/** What the message says of now: neither supposed nor long ago */
export const wordsOfNow = (text: string): string => withoutSupposed(text).replaceAll(LONG_AGO, '')
