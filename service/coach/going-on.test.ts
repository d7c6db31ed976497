/*
 * Holds whole talks with the coach and checks that a later question is understood from what was
 * said before it. Most tests send a row of questions as one of the sample people and match the
 * first sentence of an answer against a pattern; a few call the readers of earlier words directly.
 * World and clock are shared: the clock is set back before each test, but the world is made once,
 * so what a talk writes isn't cleared away. Two tests move the clock and therefore keep a
 * conversation of their own.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { coachIsReady, firstSentence, talkWith } from '../../tests/support/coach.ts'
import { createWorld } from '../index.ts'
import { sampleId, type SampleName } from '../people.ts'
import { planDraftOf } from '../plans/draft.ts'
import { newConversation } from './conversation.ts'
import { answerIn } from './earlier.ts'
import { amountSaid } from './reading/amount-wanted.ts'
import { causeSaid } from './reading/cause-said.ts'
import { limitSaid } from './reading/limit-said.ts'
import { partSaid } from './reading/part-said.ts'

coachIsReady()

/** A Monday: what stands in the next days depends on it. */
const setClock = () => void vi.setSystemTime('2026-12-28T12:00:00+08:00')
// Set at load as well, because the world below is created then, before any beforeEach has run.
setClock()
beforeEach(setClock)

/**
 * Not made anew between tests, so a new test should not count on an untouched diary.
 */
const world = createWorld()

/** The first sentence of each answer */
const talk = (...questions: string[]) => talkWith(world, 'newcomer', questions).map(firstSentence)

test('what goes on is of what was talked of, even before the last answer, and no answer is given twice', () => {
  // The last question doesn't say what lasts; it has to reach back past the hot bath to the sore
  // thighs.
  const [, , days] = talk('跑完第二天大腿酸得下不了楼', '泡热水澡有用吗', '要酸几天啊')
  expect(days).toMatch(/三四天/)

  const [smog, home] = talk('外面雾霾 戴口罩跑行吗', '那在家练点啥')
  expect(home).not.toBe(smog)
  expect(home).toMatch(/蹲/)

  // All three turn on eating before a run, yet the long run needs its own answer and not the first
  // one again.
  const [first, , again] = talk('早上空腹跑行不行', '跑多久以内没事', '那长距离那天呢')
  expect(again).not.toBe(first)
  expect(again).toMatch(/要吃/)
})

test('whoever tells of an injury gets advice, and no list of what is recorded', () => {
  const [, hurt] = talk('怎么开始跑步', '我膝盖伤了')
  expect(hurt).toMatch(/歇/)
  const [, before] = talk('怎么开始跑步', '我膝盖以前伤过')
  expect(before).toMatch(/不疼/)
  // The same words with 吗 at the end ask for the record, where the statement before them asks for
  // advice.
  expect(talk('我膝盖以前伤过吗')[0]).toMatch(/记录/)
})

test('whoever mustn’t run yet hears when that ends, after whatever advice', () => {
  const [, again] = talkWith(world, 'member', ['骑车能代替跑步吗', '那啥时候能恢复跑']).map(firstSentence)
  expect(again).toMatch(/快走/)
})

// Each row follows after a plan for 周三、周五、周日 has been set up, and names the days that the last
// answer should hold.
test.each<[name: string, said: string[], days: string]>([
  ['another day in place of one', ['周五要加班 换到周六行不'], '周三、周六、周日'],
  ['one session elsewhere, and the rest as it is', ['周五那次改周六 别的不动'], '周三、周六、周日'],
  ['a day earlier', ['周五那次提前一天'], '周三、周四、周日'],
  [
    'two days in a row asked about, and back',
    ['周五换周六', '周六周日连着跑没事吧', '那还是按原来的吧'],
    '周三、周五、周日',
  ],
  ['rain asked about in between', ['下雨呢', '周五换周六'], '周三、周六、周日'],
  [
    'one more day, and what it leads to asked in between',
    ['那第8周能跑到多少', '周五有事 挪到周六'],
    '周三、周六、周日',
  ],
  ['only how long there is time on a day', ['周三只有半小时'], '周三、周五、周日'],
  ['a weekend that is refused', ['周末不跑'], '周三、周五'],
])('a first week keeps its other days: %s', (_, said, days) => {
  const week = talk('给我弄个一周三次的计划吧', '周三、周五、周日', ...said).at(-1)!
  // Sets leave order and repetition out of it. An answer that names no day gives an empty set, and
  // the test fails rather than throws.
  const named = (text: string) => new Set(text.match(/周[一二三四五六日]/g))
  expect(named(week)).toEqual(named(days))
})

// Where four days are asked for, three 、 must follow one another, which makes at least four
// sessions. The evening row takes its two days in either order.
test.each<[said: string, first: RegExp]>([
  ['早上六点起来跑 每周四次 帮我排上', /^排好了.*早上/],
  ['周二周四晚上八点跑 帮我写到日历里', /^排好了：.*周二.*周四|^排好了：.*周四.*周二/],
  ['我想每天都跑 帮我安排', /^先别每天跑/],
  ['不想跑间歇 只想慢慢跑 给我排四周', /^能排/],
  ['帮我排个减肥计划 每周四天', /^排好了：.+、.+、.+、/],
  ['周五给我排一节力量', /周五.*加一节/],
])('a newcomer who wants a plan gets one, whatever stands beside it: %s', (said, first) => {
  expect(talk(said)[0]).toMatch(first)
})

test('his questions for a first week aren’t asked again because of what is said in between', () => {
  // 周三周六 makes sense only as the answer to what was asked first, so those questions must outlast
  // the rain.
  const [asks, rain, week] = talk('给我排个计划', '下雨呢', '周三周六')
  expect(rain).not.toBe(asks)
  expect(rain).toMatch(/雨/)
  expect(week).toMatch(/^排好了/)
})

test('what is written for an answer comes before what holds for its matter, and what is told of advice wants no plan', () => {
  const [, behind] = talk('第一次去跑团怕丢人', '跟不上怎么办')
  expect(behind).toMatch(/领队/)
  // 我一周就跑一次 tells of a habit: it should bring the advice of three times, not a plan.
  const [, once] = talk('头几周怎么这么难受 什么时候会轻松', '我一周就跑一次')
  expect(once).toMatch(/三次/)
})

test('an amount that is told next belongs to the run that was written down', () => {
  // 大概50分钟 has no verb and no run in it; it must find the 8 km that were just noted.
  const [, time] = talk('刚才跑了8公里 忘戴表了 帮我记一下', '大概50分钟')
  expect(time).toMatch(/^8 公里用时 50:00/)
  // What was put right before stays so.
  const both = talk('昨天忘带表了，跑了8公里', '距离也错了，是10公里', '用了55分钟').at(-1)
  // The distance has been put right from 8 to 10 before the time comes, so all three messages end
  // in one run.
  expect(both).toMatch(/^10 公里用时 55:00/)
})

test('how long is answered by what lasts so long, and why by what was said last', () => {
  // The question before is of the foam roller, but weeks or months show that the healing of the
  // knee was meant, not minutes of rolling.
  const [, , heals] = talk('膝盖外侧疼', '泡沫轴滚哪儿', '一般多久能好')
  expect(heals).toMatch(/周|月/)
  // 为什么 belongs to 一周两次, the message right before it, and not to the length of the tempo run.
  const [, , why] = talk('节奏跑一次跑多久', '一周两次呢', '为什么')
  expect(why).toMatch(/缓过来/)
})

test.each([
  ['可我吃完两小时才跑的', /^那就不是吃得太近，再看别的：喝得太急，或者起跑太快/],
  ['我一上来就冲了', /^那多半就是开头快了/],
  ['我水喝得挺多的', /^那就不是水喝少了，吃得太近/],
  ['跑多久合适', /^null$/],
])('%s, after three causes of a stitch', (text, expected) => {
  const why = ['吃得太近、喝得太急，或者起跑太快。']
  // Calls the reader directly with an answer that named three causes. What the runner denies falls
  // away and the rest is offered again; what he admits is confirmed. String turns a null result
  // into text, so that one pattern fits all rows.
  expect(String(causeSaid(text, { why, said: [] }, true))).toMatch(expected)
})

test('whoever collapsed is still the matter when he wants to drive home', () => {
  // That he is awake and says he is fine must not soften the answer.
  expect(talk('有个队员跑完晕倒了', '醒了 说没事 想自己开车回去')[1]).toMatch(/急诊|120/)
})

// The second message sounds milder by itself, or names no illness at all; only with the first does
// it call for the strict answer.
test.each([
  [['热得想吐 头疼 不出汗', '还有点糊涂'], /^马上打 120/],
  [['脚崴了 冰敷多久', '还是站不起来'], /今天就去拍片子/],
  [['哮喘能跑步吗', '忘带喷雾了 今天跑一下没事吧'], /^不跑/],
])('%j: what is said next makes it graver', (questions, expected) => {
  expect(talk(...questions)[1]).toMatch(expected)
})

test('what says nothing by itself leaves a danger as it is', () => {
  expect(talk('跑完马拉松尿是茶色的', '没觉得难受')[1]).toMatch(/医院/)
})

test('a time that is told after how to pace a race asks for the pace of it', () => {
  // 1:50:00 is 6600 seconds, which over 21.0975 km makes 312.8 a kilometre, and 5:12 with the
  // fraction cut off.
  expect(talk('半马配速怎么分配', '我目标1小时50')[1]).toMatch(/5:12/)
})

test('of his own words he says again only the part that speaks of what is asked', () => {
  const said = ['一周一次最稳，恢复得快可以两次，中间隔三天。\n\n心肺跟得上，肌腱补得慢。']
  // The part begins after the comma behind 一周一次最稳 and runs to the end of its sentence; the next
  // paragraph stays out.
  expect(partSaid(said, '两次行不行')).toBe('恢复得快可以两次，中间隔三天。')
  expect(partSaid(said, '那游泳呢')).toBeNull()
})

test('an amount that he has just told is told again', () => {
  const said = ['先在屋里走半天，不磨就行。\n\n[做：头一次跑 5 公里以内]。']
  // The amount stands inside a [做：…] mark, which must not show in the answer. 多少钱 has 多少 too but
  // asks for no such amount.
  expect(amountSaid(said, '先跑多少公里')).toBe('头一次跑 5 公里以内。')
  expect(amountSaid(said, '多少钱')).toBeNull()
})

// One hour lies within an hour and a half, so that part holds; three hours lie beyond it, and
// nothing does. Eight below is within ten below, and the part about colder days is cut off. Two
// months are over one, so the sentence stays whole.
test.each([
  ['跑两小时带两支，一个半小时以内不用。', '就跑一个小时', '一个半小时以内不用。'],
  ['跑两小时带两支，一个半小时以内不用。', '我跑三个小时', null],
  ['零下十度以内慢跑没问题，再冷就换室内。', '零下八度呢', '零下十度以内慢跑没问题。'],
  ['停了一个月以上，从平时的一半起步。', '停了两个月', '停了一个月以上，从平时的一半起步。'],
])('%s holds for %s: %s', (said, text, part) => {
  expect(limitSaid([said], text)).toBe(part)
})

// Paces of a goal have their fraction cut off: 1:38:00 makes 278.7 seconds a kilometre and reads
// 4:38, 1:22:00 makes 233.2 and reads 3:53. The pace of a run is rounded: 60 minutes over 13 km
// are 276.9 seconds, so 4:37.
test.each([
  ['v', ['半马目标改成1小时38', '那每公里要跑多少', '还是改回去吧'], [/^4:38\/公里/, /^改回来了/]],
  ['v', ['半马配速怎么分', '我想跑1小时22 前5公里多少', '那每公里多少'], [/^5 公里 19:26 过/, /^3:53\/公里/]],
  ['v', ['四周后半马能跑多少', '想破120 差哪', '每公里得快几秒'], [/^还差 \d:\d\d/, /^每公里快 \d+ 秒/]],
  ['v', ['昨天忘带表了 跑了12k 60分钟', '写错了 是13k', '这样配速多少'], [/^13 公里/, /^4:37\/公里/]],
  [
    'r',
    ['膝盖又疼了 5分吧', '记的是左边还是右边', '不对 是4分', '现在记的几分'],
    [/^右膝/, /^改成 4 分/, /^4 分/],
  ],
  ['r', ['昨天没戴表跑了5公里 半小时', '明天跑啥'], [/^(?!5 公里用时)/]],
  ['r', ['帮我记一次跑步', '今天早上5公里', '用了30分钟'], [/^5 公里/, /^5 公里用时 30:00/]],
  ['v', ['记住我周三晚上没空', '你都记了我什么'], [/^我记着：周三晚上没空/]],
  ['r', ['陈一鸣的腿怎么样了', '那周三让他跑多少'], [/^陈一鸣先别跑/]],
] as const)('%s: %j is asked of what was written down or reckoned', (who, questions, expected) => {
  const said = talkWith(world, who === 'v' ? 'veteran' : 'runner', questions).map(firstSentence)
  // The patterns begin with the second answer, hence the shift by one; the first answer isn't
  // checked.
  for (const [place, pattern] of expected.entries()) expect(said[place + 1]).toMatch(pattern)
})

test.each([
  // What is put in its place replaces that part of the question alone,
  [['膝盖疼怎么办', '我问的是脚踝'], /单脚站/],
  [['我上周跑了多少', '不是上周 我问的是去年'], /^去年/],
  // or is asked of the same thing,
  [['距离比赛还有多久', '问你还几周'], /周/],
  // and what is denied is no danger any more, but what is told instead may be one.
  [['胸口疼', '不是胸口 是肩膀'], /慢跑/],
  [['膝盖疼怎么办', '不是膝盖疼 是胸口疼'], /^先停下来/],
  [['跑完胸口闷', '不是跑完 是跑的时候'], /^先停下来/],
  // Who only complains says nothing new.
  [['膝盖疼怎么办', '答非所问'], /没答到点上/],
])('%j: what is put right is answered as it was meant', (questions, expected) => {
  const said = talkWith(world, 'runner', questions).map(firstSentence)
  expect(said.at(-1)).toMatch(expected)
  // A tight chest may rightly get the same warning twice. There the comparison is with null, which
  // a sentence never equals.
  expect(said.at(-1)).not.toBe(questions[0] === '跑完胸口闷' ? null : said[0])
})

// Patterns that begin with (?! check that something is missing: no pregnancy, sets or fever may
// turn up where nobody spoke of them.
test.each([
  [
    'a script of its own where it is only a little like a side',
    ['跑完要不要马上坐下', '能马上洗澡不'],
    /温水|洗/,
  ],
  ['nothing of a condition that nobody has named', ['跑马拉松摔倒了', '还能接着跑吗'], /^(?!.*产检)/],
  ['no reps, where an amount is told', ['手表和手机距离不一样', '差了300米'], /^(?!.*组)/],
  ['no fever, where there is none', ['感冒了能跑吗', '就是鼻塞 没发烧'], /^(?!那就是发烧)/],
  ['of whom was asked', ['新人跟不上大部队怎么带', '他非要跟快的那组怎么办'], /组/],
])('what goes on gets %s', (_, questions, expected) => {
  expect(talk(...questions).at(-1)).toMatch(expected)
})

test('who speaks of feelings, naming a mate or a heart, hears of those and of nobody’s figures or knee', () => {
  const said = (question: string) => firstSentence(talkWith(world, 'runner', [question])[0]!)
  expect(said('感觉周遥比我努力多了 好焦虑')).toMatch(/^只跟两个月前的自己比/)
  // 跑伤了心 has the word for hurt in it, but must not be taken for the injury.
  expect(said('最近一点都不想跑 是不是跑伤了心')).not.toMatch(/膝/)
})

test('nobody is sent running with more than three points of pain, which are noted with the place', () => {
  // The score comes without a place and the place without a score, so the last message needs both
  // from earlier ones.
  const said = talkWith(world, 'runner', ['右膝爬楼有点疼', '大概4分', '那明天还跑吗', '记到伤病里'])
  expect(firstSentence(said[2]!)).toMatch(/不跑|不做|没课/)
  expect(firstSentence(said[3]!)).toContain('下面的卡')
})

test.each([
  ['我这周跑了多少', /公里/],
  ['上个月休息了几天', /^上个月/],
  ['下周加一次游泳', /游泳/],
])('%s is a question of its own, whatever was talked of before it', (question, expected) => {
  // Two questions about intervals come first, so an answer that hung on to the talk would speak of
  // those.
  const talked = talkWith(world, 'runner', ['上次间歇跑得怎么样', '组间歇多久', question]).map(firstSentence)
  expect(talked.at(-1)).toMatch(expected)
})

// Each name completes the title. In the first row the goal was changed from 1:35 to 1:25 before
// the race was told, and the later time must win. In the last, two hours over a half marathon make
// 341.3 seconds a kilometre, so 5:41.
test.each<[name: string, who: SampleName, said: string[], expected: RegExp]>([
  [
    'belongs to the goal for which there is no race yet',
    'captain',
    ['帮我把半马目标定在1小时35', '太保守了，改1小时25吧', '11月8号的扬州半马'],
    /11 月 8 日的扬州半马，目标 1:25:00/,
  ],
  [
    'remembers the goal that was told',
    'newcomer',
    ['三个月后跑5公里 帮我定个目标', '那就定这个 记上吧'],
    /跑 ?5 ?公里/,
  ],
  ['lifts no ban', 'member', ['把停练取消吧', '你直接帮我改不行吗'], /还早/],
  ['takes out no session', 'runner', ['下周出差三天 酒店只有跑步机', '那间歇也在跑步机上跑吗'], /^能跑/],
  ['gives up no draft', 'runner', ['想把下周五的坡跑换成平路', '那我膝盖能跑坡吗'], /^先别/],
  ['drafts less of that week', 'runner', ['下周一共跑多少公里', '有点多 减一点吧'], /短一点/],
  ['asks how far that race was from the best', 'runner', ['我上次半马跑了多少', '比我pb慢多少'], /最好/],
  ['asks of all runs, not of races', 'runner', ['我上次半马跑了多少', '上周几公里来着'], /^上周(?!没有记录)/],
  [
    'asks what to run, and tells no plan',
    'veteran',
    ['去年跑了多少公里', '那明年该跑多少'],
    /^跟这一年差不多/,
  ],
  ['is answered by another script', 'captain', ['有队员说间歇跟不上', '分几个组好'], /^分三组/],
  [
    'has words for whoever hasn’t run',
    'captain',
    ['谁好久没跑了', '帮我写句话问问他'],
    /^(问.+一句|复制这句发)/,
  ],
  ['is of the next in the row', 'captain', ['团里这个月谁跑得最多', '第二呢'], /第二是/],
  ['makes the team’s session easier', 'captain', ['周三团课练什么', '天冷 改轻松点吧'], /打开.*点「编辑」/],
  ['is of the team’s session that was told', 'captain', ['周三团课练什么', '慢组跑多快'], /^慢组.*跑 ?\d/],
  ['shortens what all run on that day', 'captain', ['周日早上带大家跑什么好', '一个半小时左右'], /45 分钟/],
  [
    'notes nobody else’s knee',
    'captain',
    ['周日早上带大家跑什么好', '那膝盖不舒服的人跑多少'],
    /^(有伤的只慢跑|疼着就让他歇)/,
  ],
  [
    'saves no goal of somebody else',
    'veteran',
    ['徒弟第一次半马 我陪他跑 配速怎么带', '他目标两小时'],
    /5:41/,
  ],
])('what is asked next %s', (_, who, said, expected) => {
  expect(firstSentence(talkWith(world, who, said).at(-1)!)).toMatch(expected)
})

// In the last row the child is fetched at four, and the answer has to give a clock time that
// leaves room before it.
test.each([
  ['同事拉我周末去滑雪 膝盖这样行吗', '可是我都答应了', /说一句|改口/],
  ['出差三天怎么练', '我只有早上有空', /那个钟点/],
  ['老公说跑步伤膝盖 真的假的', '他就是嘴硬 其实是担心我', /在意你/],
  ['老公说跑步伤膝盖 真的假的', '给我一句话 我发给他', /^就发这句：「/],
  ['我下午四点要接娃 接之前跑还是晚上跑好', '你没回答我 几点跑', /两点半/],
])('%s, then %s: what is told of family and work is answered', (first, next, answer) => {
  const [, said] = talkWith(world, 'runner', [first, next]).map(firstSentence)
  expect(said).toMatch(answer)
})

test.each([
  ['这周跑了多少', '甲状腺结节 能跑不'],
  ['这周跑了多少', '上次比赛跑了多少'],
  ['组间歇多久', '右膝什么时候能好'],
])('%s, then %s: another matter is answered as in a talk of its own', (before, question) => {
  const [alone] = talkWith(world, 'runner', [question])
  // Compares the full text, not just the first sentence, so the earlier question may leave no
  // trace at all.
  expect(talkWith(world, 'runner', [before, question])[1]!.text).toBe(alone!.text)
})

test('whoever comes back to a talk on another day begins anew, but is still hurt', () => {
  const conversation = newConversation(world, sampleId.newcomer, { mayRead: true })
  // Takes the time anew at each call, so that one conversation can go on after the clock was
  // moved, which a row of questions sent at once can't show.
  const ask = (question: string) => answerIn(world, conversation, { at: world.now().getTime(), question })
  ask('膝盖外侧疼 4 分')
  ask('组间歇多久')
  vi.setSystemTime('2026-12-29T07:00:00+08:00')
  // The next day a run to be noted is just that, and gets its card. The knee comes up again only
  // with the question about intervals.
  expect(ask('补记：昨天慢跑 8 公里').reply.card?.tool).toBe('proposeManualActivity')
  expect(firstSentence(ask('今天能跑间歇吗'))).toMatch(/膝/)
})

test('a first week is told of while it waits, and no more once it was dropped or its days are over', () => {
  const conversation = newConversation(world, sampleId.newcomer, { mayRead: true })
  const tomorrow = () =>
    firstSentence(answerIn(world, conversation, { at: world.now().getTime(), question: '明天跑啥' }))
  answerIn(world, conversation, { at: world.now().getTime(), question: '帮我排一下 二四六晚上' })
  expect(tomorrow()).toMatch(/走跑交替/)
  // Two weeks on, the days of the draft are over though nobody has dropped it.
  vi.setSystemTime('2027-01-11T12:00:00+08:00')
  expect(tomorrow()).toMatch(/没有排课/)
  // Back to the first day, so that the draft's days lie ahead again and only the status set below
  // can make it vanish.
  setClock()
  // The id is dug out of the stored messages. They hold JSON within JSON, so the backslashes must
  // go before the pattern can match.
  const [, id] = /"generatedPlanId":(\d+)/.exec(JSON.stringify(conversation.messages).replaceAll('\\', ''))!
  planDraftOf(world, sampleId.newcomer, Number(id))!.status = 'REJECTED'
  expect(tomorrow()).toMatch(/没有排课/)
})

test('an interval is no rest, nor a finishing time a score of pain', () => {
  // 间歇 holds a character for rest, and 三小时五分 ends like a score of pain; neither may be read so.
  const [whether, knees] = ['那周三还能跑间歇吗', '练到三小时五分 膝盖会不会提前报废'].map((question) =>
    firstSentence(talkWith(world, 'runner', [question])[0]!),
  )
  expect(whether).toMatch(/^快的先不上/)
  expect(knees).not.toMatch(/3 分/)
})

// The middle rows ask the very same of two people: the one with the sore knee gets easy running,
// the other a minute of walking.
test.each<[name: string, who: SampleName, said: string[], hears: RegExp]>([
  ['years of races behind them', 'veteran', ['半马要练多久'], /^(?!.*10 公里跑得下来)/],
  ['a sore knee', 'runner', ['四周时间半马从哪练起', '给我一堂具体的'], /慢跑.*右膝/],
  ['no run yet', 'newcomer', ['四周时间半马从哪练起', '给我一堂具体的'], /走 1 分钟/],
  ['no run yet, and far to go', 'newcomer', ['周日想跑个10公里 行吗'], /走走跑跑/],
])('advice is for this very runner: %s', (_, who, said, hears) => {
  expect(firstSentence(talkWith(world, who, said).at(-1)!)).toMatch(hears)
})

// 305 and 310 are finishing times without a colon, so 310 must be kept as 3:10:00.
test.each<[said: string[], hears: RegExp]>([
  [['目标305是不是太高了', '那改成310吧'], /目标记成 3:10:00/],
  [['明天练什么', '膝盖还有点疼 能减半吗'], /^能，右膝/],
  [['梁栋全马跑多少', '我能追上他吗'], /^你快/],
  [['减量练感觉体能都掉光了', '可我不是赛前减量，是膝盖疼才减的'], /^对/],
  [['下个月想出差一周 计划会不会乱', '12号到16号'], /可以拿掉/],
])('%j: the last of it is of what was asked before', (said, hears) => {
  expect(firstSentence(talkWith(world, 'runner', said).at(-1)!)).toMatch(hears)
})

test('whoever can’t run for three days from a feast on is free on all of them', () => {
  const [said] = talkWith(world, 'runner', ['元旦想回老家三天跑不了']).map(firstSentence)
  const [one] = talkWith(world, 'runner', ['元旦那天跑不了']).map(firstSentence)
  // Only the lengths are compared: three free days have more to tell than one, and the wording may
  // change.
  expect(said!.length).toBeGreaterThan(one!.length)
})
