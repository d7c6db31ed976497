/*
 * Decides whether a training plan has to wait because the runner has named a serious condition of
 * their own. wantsPlan tells whether this turn would touch a plan, and doctorFirst which condition
 * is still open, with the answer for it. doctorFirst walks through the user's messages in order,
 * the question last, and looks for the latest consent from a doctor. A condition blocks only if it
 * first comes up after that consent.
 */
import { lastAnswer, type Conversation } from './conversation.ts'
import { doctorFirst as texts } from './data/suited.json'
import { isCleared } from './reading/body.ts'
import { cardAnswers } from './reading/card-answers.ts'
import { plain } from './reading/plain.ts'
import { isUrgent, questionForms, type Script } from './scripts.ts'
import { speaksOfSomebody } from './told/who.ts'

/** Whoever has told of their heart, blood pressure or an operation gets no plan before a doctor has agreed. */

type Condition = keyof typeof texts

/**
 * Order matters within one message, as doctorFirst takes the first hit: 做过心脏手术 fits the heart
 * pattern and surgery, and is answered as heart history.
 */
const CONDITIONS: [Condition, RegExp][] = [
  [
    'danger-heart-history',
    /冠心|心梗|心绞痛|心衰|心脏病|先心|心肌(炎|病|桥|肥厚|缺血)|心脏.{0,6}(问题|毛病|不好|不太好|手术|放过|装过|搭)|(?<!胆.{0,3}|尿.{0,4}|胰.{0,3})支架|搭(过|了)?桥|起搏器|房颤|室速|瓣膜|心律(不齐|失常)|射频消融/,
  ],
  [
    'ecg',
    /心电图?.{0,10}(问题|异常|毛病|改变|不齐|缺血|阻滞|不(太|怎么)?(正常|好|对))|ST段|T波|传导阻滞|早搏|心脏.{0,8}(杂音|反流|偏大|异常)/i,
  ],
  [
    'blood-pressure',
    /高血压|血压.{0,5}(高(?!不高)|1[4-9]\d|2\d\d)|高压(有|是|到|都)?(1[4-9]\d|2\d\d)|(降压|血压)药/,
  ],
  [
    'joint-replaced',
    /(膝|髋|胯|关节|股骨头).{0,5}(换过|换了|置换|换成|是?人工)|(换|置换)(过|了|的)?(个|人工|半个|一个|左|右|双)*(膝|髋|胯|关节|股骨头)/,
  ],
  [
    'surgery',
    /(做|动|开)(过|了|完|的)?.{0,8}(手术|刀(?!削))|手术(后|完|刚|才|做)|术后|刚?出院|拆线|(阑尾|胆囊|半月板|子宫|肿瘤|息肉|扁桃体).{0,3}(切|割|摘)|(切|割|摘)(了|完|掉|除).{0,3}(阑尾|胆囊|半月板|子宫|肿瘤|息肉|扁桃体)|(打|取|装)(了|着|过)?(钢板|钢钉)/,
  ],
]
const DENIED =
  /没(有|得过|做过|动过|啥|什么|查出)?.{0,3}(高血压|心脏病|冠心|手术|问题|异常|毛病|早搏|支架)|不是(高血压|心脏病)|血压(不|也不|并不|没)|家族|遗传|会不会|(怕|担心|预防|避免|防止|导致|引起)/
/** 十年前做过阑尾手术, 小时候开过刀 */
const LONG_PAST = /([二两三四五六七八九十几多]|\d+)多?年(了|前|多)|好几年|小时候|前些年|早就好/

function conditionIn(text: string): Condition[] {
  const parts = text.split(/[，,。；;！!？?\s]+/)
  // Judged clause by clause, so a relative's illness or a denial in one clause does not hide the
  // runner's own in the next.
  const isOwn = (part: string) =>
    (!speaksOfSomebody(part) || /我(也|自己|本人|有)/.test(part)) && !DENIED.test(part)
  const found = CONDITIONS.filter(([, named]) => parts.some((part) => named.test(part) && isOwn(part)))
  // The time is looked for in the whole text, since 十年前，做过阑尾手术 has it in another clause. Only
  // surgery lapses with the years.
  return found.flatMap(([name]) => (name === 'surgery' && LONG_PAST.test(text) ? [] : name))
}

const LETS_RUN =
  /(医生|大夫|医院|内科|外科|骨科|主任).{0,8}(可以|(?<!不)能|让我?|允许|批准|准许|放行|鼓励|建议我?)(我)?(开始|恢复|适当|正常|继续|慢慢)*慢?(跑|运动|锻炼|练|动)/
const NOT_YET =
  /(不|没|别|先|等).{0,4}(让|能|可以|许|建议|同意|说|问|去|看|跑|动|点头)|[吗么呢？?]$|如果|要是|万一/
const FORBIDS = /不(能|让|许|可以|建议我?)慢?慢?跑|别跑|先不跑/
/** 问过医生了，可以跑 stands in two parts, 医生同意了 那我能开始了吗 asks only in the second. */
const isAllowed = (text: string) =>
  !FORBIDS.test(text) &&
  [text, ...text.split(/[，,。；;！!\s]+/)].some(
    (part) => (isCleared(part) || LETS_RUN.test(part)) && !NOT_YET.test(part.replace(/(帮|给|替)我.*$/, '')),
  )

const PLANS = [
  'first-week',
  'make-plan',
  'make-race-plan',
  'record-plan',
  'two-weeks',
  'more-load',
  'fill-gap',
]
const plansRunning = (script: Script): boolean =>
  !isUrgent(script) && (PLANS.includes(script.id) || script.does === 'add' || script.does === 'more')

const ASKS = /[吗呢么？?]|怎么|多少|多久|几|能不能|可以不/
/** 周二周四周六, 没事的 排吧, after he has said that it waits */
function tellsDays(conversation: Pick<Conversation, 'messages'>, text: string): boolean {
  const said = lastAnswer(conversation)
  // Recognised by the opening sentence of the stored texts, so an answer has to go out beginning
  // with that sentence unchanged.
  const hasJustWaited = Object.values(texts).some(([first]) => said.startsWith(first!))
  return (
    hasJustWaited &&
    !ASKS.test(text) &&
    (text.includes('排') || cardAnswers(questionForms['first-week']!, text).length > 0)
  )
}

export const wantsPlan = (
  conversation: Pick<Conversation, 'messages'>,
  script: Script,
  text: string,
): boolean => plansRunning(script) || tellsDays(conversation, text)

/** What waits for a doctor, of all that was said in this talk, and what he says to it */
export function doctorFirst({ messages }: Pick<Conversation, 'messages'>, question: string) {
  const said = [
    ...messages.flatMap(({ role, content }) => (role === 'USER' && content ? plain(content) : [])),
    question,
  ]
  // One past the last consent, or 0 where there is none, as lastIndexOf then gives -1. With
  // consent in the third message it is 3: conditions up to there are known, and naming one again
  // later does not block.
  const allowed = said.map(isAllowed).lastIndexOf(true) + 1
  const known = said.slice(0, allowed).flatMap(conditionIn)
  const condition = said
    .slice(allowed)
    .flatMap(conditionIn)
    .find((one) => !known.includes(one))
  return condition ? { id: condition, say: texts[condition] } : null
}
