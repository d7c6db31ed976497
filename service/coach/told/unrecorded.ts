/*
 * Answers what the records can't, by matching the question against patterns. missingTold names the
 * gap and offers something that is recorded. undatedTold asks for the month of an event such as a
 * move, and datedSince puts the runner's reply into the earlier question so that it can be asked
 * again.
 */
import type { Tellers } from './tellers.ts'

/** What no record has, and what stands there instead */

const OF_RUNS = '有的是配速、心率、步频和爬升，每公里都查得到。'
const OF_DAYS = '哪天跑的、心率多少都有，说个日子我就翻给你。'

/** The first that fits holds. */
const MISSING: readonly (readonly [asked: RegExp, told: string, instead?: string])[] = [
  [/左右|左脚|右脚|落地|触地|着地/, '左右脚怎么落地，记录里没有。'],
  [/超了?.{0,4}人|被.{0,3}超/, '超了谁、被谁超，记录里没有。'],
  [
    /(?<!报)名|第几(?!公里|组|次)|排老?几/,
    '名次不在跑步记录里，我看不到。',
    '赛事的成绩证书上有，成绩和每公里配速问我。',
  ],
  [
    /钱|花费|报名费|多少块/,
    '花了多少钱我不知道，我只记跑步，不记账。',
    '跑了几场比赛、几双鞋多少公里，我说得准。',
  ],
  [/歌|音乐|播客|听了/, '听了什么我不知道，记录里没有。'],
  [/跟谁|和谁|遇见|碰到|一起跑过/, '私下跟谁一起跑的，记录里看不出来。', '跟队里跑的那些，我数得出来。'],
  [
    /gps|轨迹|准不准|准吗|[飘漂]/i,
    '准不准，从记录里看不出来，要对着地图看那次的轨迹。',
    '高楼底下、桥洞里最容易飘，一公里差几十米很平常。',
  ],
  [/节假日|放假|假期/, '哪天放假，记录里没有，我分不出来。', OF_DAYS],
  [/走.{0,6}步|步数/, '每天走多少步没有传过来，我只看得到跑步。', '跑步那天的步数，说个日子我就算给你。'],
  [/功率/, '功率记录里没有。'],
  [/垂直|振幅|步幅|步长/, '步幅和振幅记录里没有。'],
  [/血氧|体脂|血压|血糖|肌肉量/, '这个没有传过来，我看不到。', '有的是睡眠时长、静息心率和 HRV。'],
  [
    /深睡|浅睡|深度睡眠|快速眼动|几点睡/,
    '睡得深不深没有传过来，只有睡了多久。',
    '昨晚睡了几小时，问我就行。',
  ],
  [/生病|感冒|发烧|流感/, '生过什么病没有记，伤病里只有伤。', '哪几天没跑，我数得出来。'],
  [/乳酸/, '乳酸要抽血才知道，记录里没有。'],
  [/汗/, '出了多少汗，记录里没有。', '跑前跑后各称一次，差的就是它。'],
  [
    /补给|补了|吃|喝|胶|卡(路里)?$|热量/,
    '吃了什么、喝了多少我不知道，记录里没有。',
    '跑步消耗了多少，我说得准。',
  ],
  [
    /开心|爽|难受|痛苦|说.{0,2}累/,
    '跑的时候什么心情，记录里看不出来，我挑不出是哪次。',
    '最长、最快、心率最高的是哪次，我说得准。',
  ],
  [/外地|出上海|城市|国外|老家/, '在哪个城市跑的，记录里没有，我数不出来。', '说个日子，那天跑的我翻给你。'],
  [/风/, '那天风有多大，记录里没有。'],
  [/天气|雨|雪|热|冷|度|太阳|湿/, '天气我查不到，跑步记录里没有气温，也没有下不下雨。', OF_DAYS],
]

export function missingTold(question: string): string[] {
  // An entry without a third item, and the fallback for no match, offer OF_RUNS. The null only
  // holds the place of the pattern.
  const [, told, instead = OF_RUNS] = MISSING.find(([asked]) => asked.test(question)) ?? [
    null,
    '这个跑步记录里没有，我说不出来。',
  ]
  return [told, instead]
}

/**
 * In 搬家以后跑了多少 the event is 搬家. The lookaheads keep 后半程 or 前面 from being read as after or before.
 */
const SINCE_EVENT =
  /^(?:自从|从|打|我|自己|上次)*(?<event>\p{Script=Han}{2,8}?)了?(?:以来|[以之]后|后(?!来|半|程|面|几|段)|到现在|(?:[以之]前|(?<!目)前)(?!面|半|程|几|段)|那(?:几天|一?周|个?月|年|会儿?|段时间|段日子|阵子?|时候)|的?时候|期间)/u
/** Of these the records know when they were, or they name no day. */
const IS_KNOWN =
  /跑|练|赛|马|越野|记录|开始|入坑|[伤疼痛停歇练]|公里|点|岁|同步|热身|[早中晚]饭|吃|喝|天亮|天黑|睡|起床|下班|[早中晚]上|最|比|[两几半三四五六七八九十\d]个?[天周月年]|心率|配速|PB|这|那|目前|今/

/** 搬家以后, 生完孩子到现在: null unless it names a time by what no record has */
export function undatedTold(question: string): string[] | null {
  const { event } = SINCE_EVENT.exec(question.trim())?.groups ?? {}
  // datedSince recognises this answer by 是哪天我不知道, so the two wordings must change together.
  return event && !IS_KNOWN.test(event)
    ? [`${event}是哪天我不知道，所以数不出来。`, '[做：告诉我是几月]，比如「3 月以来跑了多少」，我马上数。']
    : null
}

/** 去年 3 月, 6 月搬的 after that: the same question from then on */
export const datedSince = (before: string, answer: string, time: string): string | null =>
  answer.includes('是哪天我不知道')
    ? before.trim().replace(SINCE_EVENT, (told) => {
        // A question about the time before stays as it was, since 以来 would turn its meaning round.
        if (told.endsWith('前')) return told
        // With 3 月, 搬家以后 becomes 3 月以来, while 搬家那几天 becomes 3 月 alone.
        return /[后来在]$/.test(told) ? `${time}以来` : time
      })
    : null

export const missingTellers: Tellers = {
  unrecorded: ({ question }) => missingTold(question),
}
