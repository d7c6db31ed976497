import { CHANGES } from '../choosing.ts'
import { KIN } from '../told/who.ts'
import type { Does } from './change.ts'

/** What only sounds like a wish: a denial, a rumour, a question, somebody else's race. It changes nothing. */

const OF_RACE: readonly (Does | undefined)[] = ['race', 'enter']
const OF_GOAL: readonly (Does | undefined)[] = ['goal']

const PEOPLE = `(${KIN.source}|队友|某人|他|她)`
/** 我闺蜜报了半马, but not 朋友帮我报了半马 or 和朋友报了半马 */
const THEIRS = new RegExp(`^(听说|好像)?(我的?)?${PEOPLE}(们|家的?)?(?!.*我)(?!.*(一起|那场))`)
const THEIR_CHANGE = new RegExp(`^(我的?)?${PEOPLE}.*(不[跑去参比]了|取消|退赛|弃赛)`)

/** Each with the script that answers it instead */
const KINDS: readonly (readonly [does: readonly (Does | undefined)[], said: RegExp, instead: string])[] = [
  // 别把周日长跑删了
  [
    CHANGES,
    /别(再|给我|帮我)*(把|动)[^，,。\s]{0,10}(删|取消|去掉|挪|换|动)(掉|了|走)*[啊吧呀]*$/,
    'drop-draft',
  ],
  // 明天不加班了: nothing keeps the runner from it any more.
  [
    CHANGES,
    /^[^，,\s]*(?<![想能])不(用|需要)?(加班|出差|开会|考试|聚餐|值班|上班|应酬|培训|下雨)了?[啊吧]*$/,
    'planned',
  ],
  // 谁把我周三的课删了, 同事说要把周三的课取消
  [
    CHANGES,
    /^[^，,\s]*(谁(把|给|动)|听说|据说)[^，,\s]*$|^(同事|跑友|朋友|队友|某人|别人|网上|有人)[^，,\s]{0,3}说(?!我)[^，,\s]*([，,\s]*(对吗|对不对|是吗|真的吗))?[？?]*$/,
    'planned',
  ],
  // 如果周三不跑间歇，改成轻松跑，会不会影响
  [CHANGES, /^(如果|要是|假如|万一).*(会不会|影响|有关系|要紧|退步)/, 'missed'],
  [OF_RACE, THEIR_CHANGE, 'others-race'],
  [OF_RACE, THEIRS, 'others-race'],
  // 春马是不是取消了, 听说可能延期到 4 月 11 号
  [OF_RACE, /是不是(要|已经|又|真的?)*(取消|延期|改期|推迟)|会不会(取消|延期|推迟)|听说|据说/, 'race-entry'],
  [OF_GOAL, THEIRS, 'others-race'],
  [OF_GOAL, /是不是(该|要|得)|该不该|要不要|^(如果|要是).*(来得及|行吗|可以吗|会不会|能行)/, 'now-able'],
]

/** Null where the runner does want it, by any of the ways in which his words are read */
export const insteadOfWish = (texts: readonly string[], does: Does | undefined): string | null =>
  KINDS.find(([kinds, said]) => does && kinds.includes(does) && texts.some((text) => said.test(text)))?.[2] ??
  null
