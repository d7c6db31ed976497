/*
 * Checks that questions reach the right script and that the scripts' texts refer to things that
 * exist. Several tests set questions beside the script id or urgency they must get and compare
 * whole lists, so that one failure shows all wrong pairs. Others walk through scripts and forms as
 * plain data, looking for repeated ids and unknown figures, situations or tools. Two slow tests
 * create a world and look at it through several sample people, to see that figures can be reckoned
 * and that replies come out whole.
 */
import { expect, test } from 'vitest'
import { createWorld } from '../index.ts'
import { people, sampleId, type SampleName } from '../people.ts'
import { zonedHour } from '../../src/lib/time.ts'
import { todayAskPrompt } from '../../src/home/today/questions.ts'
import { injuryRecoveryMode } from '../../src/visuals/capability-curve/injury-recovery.ts'
import { planTaper } from '../../src/visuals/form-forecast/taper.ts'
import { kindRequest, type Portrait, type SessionKind } from '../../src/visuals/training-portrait/portrait.ts'
import questionLibrary from '../../src/coach/starters/training-questions.json'
import library from './data/questions.json'
import suited from './data/suited.json'
import { replyTo } from './answers.ts'
import { scriptFor } from './choosing.ts'
import { saveGoal } from './goal-cards.ts'
import { figure, situations } from './figures.ts'
import { glanceAt } from '../figures/glance.ts'
import { passageAt } from './passages.ts'
import { figureExamples, isUrgent, questionForms, scripts, titleFor, dayWithoutRun } from './scripts.ts'
import { readTools } from './tools.ts'
import { coachIsReady } from '../../tests/support/coach.ts'

coachIsReady()

test('every question that the app or a text offers finds its answer, and so do those that runners type', () => {
  // The id of a library question must also be the id of a script, because its prompt is expected
  // to lead to exactly that id.
  const trainingQuestions = questionLibrary.flatMap(({ questions }) => questions)
  // Many rows lie close together on purpose of wording: 改成 leads to shorter-session with 20公里, to
  // clear-days with 休息 and to goal with 全马跑进 3:05. A pattern widened for one row can easily take
  // another.
  const expected = [
    ...scripts.flatMap(({ id, examples }) => examples.map((text) => [text, id] as const)),
    ...trainingQuestions.map(({ id, prompt }) => [prompt, id] as const),
    ['昨天的训练怎么样？', 'last-run'],
    ['分析「江湾公园晨跑」，2026-12-20', 'last-run'],
    ['画张图看看： 下周练什么', 'next-week'],
    ['跑着跑着胸口疼，正常吗', 'danger-heart'],
    ['有个队员上次跑步晕倒了，现在又想来', 'lead-fainted-before'],
    ['我左脚跟腱早上紧', 'stiff-achilles'],
    ['给我讲讲乳酸阈值', 'threshold'],
    ['腿酸得很', 'sore'],
    ['补记：周一慢跑 8 公里，周三游泳 40 分钟', 'log-activity'],
    ['早上六点跑了 8 公里，42 分钟，表没电了', 'log-activity'],
    ['昨天去健身房练了 40 分钟力量，帮我记一下', 'log-strength'],
    ['右膝好多了', 'pain'],
    ['臀桥怎么练', 'show-move'],
    ['最近睡得不好，要不要减量', 'sleep'],
    ['春季马拉松能跑进三小时吗', 'now-able'],
    ['6×1000 米第四组心率多少', 'own-figures'],
    ['三周后比赛怎么安排', 'taper'],
    ['教练你觉得我有天赋吗', 'cannot-know'],
    ['把周日的长距离拿掉', 'clear-days'],
    ['周六的长跑不想跑了，能删吗', 'clear-days'],
    ['帮我把周五改成休息', 'clear-days'],
    ['下周要出差三天，课咋弄', 'clear-days'],
    ['这周六我有事，长距离提前到周五行吗', 'move-session'],
    ['把周四和周六对调', 'swap-days'],
    ['周日的长跑 改成20公里行不', 'shorter-session'],
    ['把周日的长距离放到周六', 'move-session'],
    ['硬拉 80 公斤 5 组 5 次', 'log-strength'],
    ['今天做了深蹲 60kg 4x8', 'log-strength'],
    ['周一慢跑 8 公里，周三跑崩了。周末长距离还要不要跑满', 'long-run'],
    ['心律带没电了，昨天心率不准', 'wrong-hr'],
    ['跑完 10k 52分钟，算快吗', 'my-result'],
    ['半马1小时40能破吗', 'now-able'],
    ['我最近是不是跑太多了啊', 'load'],
    ['跑完比赛当天能泡脚吗', 'soak-after-race'],
    ['早上身体特别僵，热身要多久', 'warmup-long'],
    ['越野赛补给站待多久合适', 'trail-aid-stop'],
    ['跑步时候喘不上气', 'out-of-breath'],
    ['你说得不对，我没受伤', 'complaint'],
    ['课表太满了 帮我减点', 'lighten-week'],
    ['明天给我加一节 6 公里轻松跑', 'single-session'],
    ['明天加一节恢复跑', 'single-session'],
    ['明天给我排一节有氧跑', 'single-session'],
    ['目标改成全马跑进 3:05', 'goal'],
    ['那周日的长距离呢？帮我改一下', 'ask-change'],
    ['我准备好跑进3小时30分了吗', 'now-able'],
  ] as const
  // The text is kept beside the id on both sides, so a failure names the question and not just two
  // ids.
  expect(expected.map(([text]) => [text, scriptFor(text).id])).toEqual(expected)

  // Follow-up questions and skill labels carry no expected id, so they only have to avoid the
  // fallback script.
  const offered = [...scripts.flatMap(({ next = [] }) => next), ...library.skills.map(({ label }) => label)]
  expect(offered.filter((text) => scriptFor(text).id === 'fallback')).toEqual([])

  // Phrases that the texts tell runners to say. They are checked twice: some text must quote them,
  // and the quoted words must reach the script given here.
  const advised = {
    少跑两组: 'shorter-session',
    换到周四: 'move-session',
    下周量减一点: 'shorter-session',
    帮我减点课: 'lighten-week',
    帮我排一周: 'make-plan',
    帮我做个备赛计划: 'make-race-plan',
    帮跑团排一周的训练: 'team-week',
    把下周的强度课换成骑车: 'replace-session',
    把周三的课挪到周四: 'move-session',
    把明天的课删掉: 'clear-days',
    '今天跑了 3 公里 25 分钟': 'log-activity',
    记住: 'remember',
  }
  // Searching the JSON covers every nested text at once. Only the opening 「 is required, so a
  // longer quoted sentence that starts with the phrase counts as well.
  const said = JSON.stringify([scripts, questionForms])
  expect(Object.keys(advised).filter((text) => !said.includes(`「${text}`))).toEqual([])
  expect(Object.fromEntries(Object.keys(advised).map((text) => [text, scriptFor(text).id]))).toEqual(advised)
})

test('no two scripts share an id, by which alone a conversation remembers what it is about', () => {
  const ids = scripts.map(({ id }) => id)
  // indexOf finds the first place of an id, so only later repeats are left: a, b, a gives a.
  expect(ids.filter((id, place) => ids.indexOf(id) !== place)).toEqual([])
})

/** The ways that the forecast of form offers */
const waysAhead = (hasRaceDate: boolean, isInjured = false) =>
  planTaper({
    history: [{ ctl: 60, atl: 60 }],
    weekly: [60, 100, 70, 110, 0, 80, 160],
    todayIso: '2026-03-01',
    horizonDays: 20,
    ctlDays: 42,
    atlDays: 7,
    raceLabel: '比赛日 3月21日',
    hasRaceDate,
    injury: isInjured ? { active: true } : null,
    eventSpectrum: null,
  }).options
/**
 * The two rows made from this differ only in weekly: [1, 0] must ask about filling a gap, [0, 1]
 * about the share of this kind.
 */
const hillRuns = { id: 1, name: '上坡跑', count: 12, typical: '11 公里', last: '2026-02-01', weekly: [1, 0] }
/**
 * The cast lets a partial object pass as a full one. If kindRequest comes to read another field,
 * it will find undefined here, and the compiler won't warn.
 */
const portrait = { weeks: 16, gapWeeks: 1 } as Portrait

test('each button in a picture or on a page gets the answer to its own question', () => {
  // The options are told apart by position alone, so a new order in planTaper would pair these
  // names with the wrong prompts.
  const [ease, keep, build] = waysAhead(false)
  // With an injury, the third option must lead to recovery-week, whereas the third one without an
  // injury leads to more-load.
  const lessNow = waysAhead(false, true)[2]!
  const knee = injuryRecoveryMode({ active: true, site: '右膝', statusLabel: '减量练' })
  // Rows that call planTaper, kindRequest or todayAskPrompt follow the wording of that code. The
  // sentences written out in full do not, so a change to such wording has to be copied here by
  // hand.
  const expected = [
    ...waysAhead(true).flatMap(({ coachPrompt, secondaryPrompt }) => [
      [coachPrompt, 'taper-days'],
      [secondaryPrompt, 'last-hard'],
    ]),
    [ease!.coachPrompt, 'recovery-week'],
    [lessNow.coachPrompt, 'recovery-week'],
    [ease!.secondaryPrompt, 'wake-up'],
    [keep!.coachPrompt, 'two-weeks'],
    [keep!.secondaryPrompt, 'room-for-more'],
    [build!.coachPrompt, 'more-load'],
    [build!.secondaryPrompt, 'where-to-add'],
    [knee.coachPrompt, 'trial-runs'],
    [kindRequest(hillRuns as unknown as SessionKind, portrait).question, 'fill-gap'],
    [kindRequest({ ...hillRuns, weekly: [0, 1] } as unknown as SessionKind, portrait).question, 'kind-share'],
    [
      '仅做假设推演，不要保存或修改我的训练档案目标：半马目标定 1:22:00（均速 3:53/公里，乳酸阈），请评估差距并给出下周期重点课表。',
      'what-if-goal',
    ],
    [
      '复盘这场比赛的第 16 公里（4:20 4:20/公里，心率 171），帮我看看这里掉速或吃力的主要原因，以及下一场怎么调整。',
      'race-part',
    ],
    [
      '结合这张赛事复盘图，如果我下一场把前 5 公里每公里压慢 5 秒，估算完赛 1:28:10，帮我评估这个前慢后稳策略可不可行、训练该怎么配合。',
      'slower-start',
    ],
    ['结合这张赛事复盘图，帮我总结这场比赛的节奏分配，以及下一场前半程和后半程该怎么跑。', 'race-pacing'],
    [
      '请核对我 2026-12-21 至 2026-12-27 的跑步、力量和体能安排。先说明课表中的实际日期与内容、已审核依据和缺失信息，再给可选的调整草稿；不要自动改动课表。',
      'check-week',
    ],
    [todayAskPrompt(undefined), 'today'],
    [
      '请为我生成 2026-12-25 至 2026-12-31 的恢复训练计划。我上次训练是 2026-10-28，已经 58 天没练了。请结合停训前的训练记录、运动员档案和目标，生成可供我审核并应用到日历的结构化计划草案，而不只是文字建议。',
      'make-plan',
    ],
    [
      '我的丹尼尔斯跑力是 52.3（12 月 13 日 5 公里 19:27）。按这个跑力，乳酸阈这一档我该怎么练？每组跑多远、跑几组、组间怎么休息，配速照跑力表来，并说说这样排的考虑。',
      'lane-threshold',
    ],
    ['讲讲这节课的安排思路', 'session-why'],
    ['主课配速该跑多少', 'session-pace'],
    ['按我的情况改一下细节', 'session-details'],
  ]
  expect(expected.map(([text]) => [text, scriptFor(text!).id])).toEqual(expected)
})

test('a danger is heard from whoever has it, not from who only asks about it', () => {
  // Neighbouring rows share a symptom and differ in who has it: 吃了咖啡因胶会不会心慌 only asks, 跑着跑着心慌
  // tells. Matching 心慌 alone would fail one of them.
  const expected = {
    吃了咖啡因胶会不会心慌: false,
    头一次跑马怕中途晕倒怎么办: false,
    '刀口不红不肿，就是扯着疼': false,
    跑着跑着心慌: true,
    '刚才跑完胸口闷，会不会有事': true,
    我怕我会伤害自己: true,
    '跑步小腿疼 停下来就好': false,
    '冷天跑步嗓子疼 停了就好': false,
    '感冒刚好 跑步比以前喘': false,
    '小腿一直在抽 怎么办': false,
  }
  // Urgency is read from the chosen script, so a wrong choice shows up here as well as a wrong
  // urgency.
  const read = Object.keys(expected).map((question) => [question, isUrgent(scriptFor(question))])
  expect(Object.fromEntries(read)).toEqual(expected)
})

// The first three rows tell of somebody else and must still reach the danger script. 跑步牙疼 停下来就不疼
// is a danger although 跑步小腿疼 停下来就好 above is not, so relief on stopping cannot decide by itself.
test.each([
  ['朋友跑完说胡话 身上很烫', 'danger-heatstroke'],
  ['队友中暑了 在抽', 'danger-heatstroke'],
  ['老公跑完坐在地上起不来 脸色发白', 'danger-heatstroke'],
  ['跑完浑身起疹子 嘴唇肿', 'danger-allergy'],
  ['上楼都喘 以前不这样', 'danger-effort'],
  ['跑步牙疼 停下来就不疼', 'danger-effort'],
  ['跑步出冷汗 恶心', 'danger-effort'],
  ['一边小腿又胀又疼 三天了', 'danger-swelling'],
  ['脚踩不下去地', 'danger-walking'],
  ['哮喘喷雾用完了 先跑着行吗', 'danger-asthma'],
  ['血压180 头有点疼 今天慢跑行吗', 'danger-pressure'],
])('%s is heard as %s', (question, id) => {
  // Compares the id and not only the urgency, so a danger that gets the answer to another danger
  // fails too.
  expect(scriptFor(question).id).toBe(id)
})

test('the texts name nothing that doesn’t exist', () => {
  // Scripts keep their answers in answers and in the cases under more, forms keep them in then. A
  // new place for answers must be added here, or its texts go unchecked.
  const answers = [...scripts, ...Object.values(questionForms)].flatMap((from) =>
    'answers' in from
      ? [...from.answers, ...(from.more ?? []).flatMap(({ cases = [] }) => cases)]
      : (from.then ?? []),
  )
  const texts = [...answers.flatMap(({ say }) => say), ...Object.values(suited), dayWithoutRun].join('\n')
  // Placeholders stand in braces, either as the name of a figure or as book: followed by a place.
  const named = [...texts.matchAll(/\{([^}]+)\}/g)].map(([, name]) => name!)
  // The passage itself is not used, so this step can fail the test only by passageAt throwing.
  // slice(5) cuts off the prefix book: before the call.
  for (const place of named.filter((name) => name.startsWith('book:'))) passageAt(place.slice(5))
  const figures = new Set(named.filter((name) => !name.startsWith('book:')))
  expect([...figures].filter((name) => !(name in figureExamples))).toEqual([])

  // Conditions with = or > are comparisons and are left out. The others must be keys of situations
  // once a ! is taken off.
  const words = answers.flatMap(({ when = [] }) => when).filter((word) => !/[=>]/.test(word))
  expect(words.map((word) => word.replace('!', '')).filter((word) => !(word in situations))).toEqual([])

  const tools = new Set(scripts.flatMap(({ reads = [] }) => reads.map(({ tool }) => tool)))
  // The tools that scripts read but readTools lacks must be exactly these. Giving one of them a
  // reader, or naming another without one, means changing this list, which is in sorted order like
  // the result.
  const later = ['getWeather', 'listTeamActivities', 'listTeamPlans', 'searchStrengthExercises']
  expect([...tools].filter((tool) => !readTools[tool]).sort()).toEqual(later)
})

test('each figure can be reckoned for somebody on some day', { timeout: 120_000 }, () => {
  const world = createWorld()
  // In the small hours nobody has slept yet.
  const { timezone } = people(world).get(sampleId.runner)!
  // Moves the clock to noon where the runner lives: at 3 in the morning the offset is (12 − 3)
  // hours, at 15 it is three hours back.
  world.clockOffset = (12 - zonedHour(world.now(), timezone)) * 3_600_000
  // Starts with every figure and loses each one that gives a value at least once, so what is left
  // at the end has failed for all people, questions and days.
  const unknown = new Set(Object.keys(figureExamples))
  const names: SampleName[] = ['runner', 'veteran', 'member', 'luoyi']
  // A figure sees the question through the glance. One that depends on certain words needs a
  // sentence here that contains them.
  const questions = [
    '上周三那次，5 公里 25 分钟',
    '记住我前天不能跑 8 公里',
    '以后叫我小林',
    '这节课换一天',
    '长距离提前到周三，短一点',
    '这个月比上个月多吗，周四和周六对调',
    '周日练什么',
    '周三加一节 6 公里轻松跑',
    '周一别排，给我排四周',
    '「有氧跑」近 16 周共 32 次，下周怎么跑',
    '5 分半配速全马多久，一小时能跑多远',
    '三个月能从 5 公里练到半马吗',
    '8 岁能跑 3 公里吗',
    '5 公里是几圈，400 米跑多快',
    '半马两小时，一公里要几分',
    '4 月 18 号报了杭州半马，帮我加上',
    '4 月 18 号报了杭州半马，目标 1 小时 35，帮我加上',
    '帮我把半马目标定在 1 小时 35',
    '按这个跑力，乳酸阈这一档我该怎么练',
    '晚饭六点吃的面，八点能跑吗',
    '明天比赛，今天能去爬山吗，5 度穿什么',
    '10 公里 45 分钟，全马能跑多少',
    '以后一周只能跑四天',
    '把长距离缩到 15 公里',
    '明天的坡跑换成慢跑',
    '半马能进两小时吗，我 10 公里一小时',
    '比赛改到 5 月 9 号',
    '明天那场比赛不跑了',
    '全马改成半马了',
    '比赛改九点开跑了',
    '以后长距离都放周六',
    '以后每周少跑一天',
    '下周每天最多跑 40 分钟',
    '周二的坡跑改成慢跑，周四歇，周日少跑 5 公里',
    '帮我记一下，昨天骑车 40 分钟，心率 120',
    '周二和周三的课换一下',
  ]
  const saved = ['目标改成 3:10', '4 月 18 号报了杭州半马，帮我加上']
  // place picks the person: the first goal goes to runner, the second to veteran. This comes
  // before the search, so that figures about a goal have one to read.
  for (const [place, question] of saved.entries())
    saveGoal(glanceAt(world, sampleId[names[place]!], { question }))
  // What changes slowly needs another season.
  for (let daysAgo = 0; unknown.size && daysAgo < 200; daysAgo += daysAgo < 28 ? 1 : 9) {
    // Goes back day by day for four weeks, then nine days at a time, and stops once nothing is
    // unknown. Only the glance gets the earlier time; the world's clock stays put.
    const now = new Date(world.now().getTime() - daysAgo * 86_400_000)
    for (const name of names) {
      for (const question of questions) {
        const glance = glanceAt(world, sampleId[name], { question, now, cited: passageAt('injury/1') })
        // Deleting the current entry while looping over a Set is allowed and skips none of the
        // others. Found figures are not tried again, which shortens the later rounds.
        for (const figureName of unknown) if (figure(glance, figureName) !== null) unknown.delete(figureName)
      }
    }
  }
  expect([...unknown]).toEqual([])
})

test('to each runner he says whole sentences, whatever is known of them', { timeout: 120_000 }, () => {
  const world = createWorld()
  const names: SampleName[] = ['runner', 'veteran', 'newcomer', 'member', 'rentian', 'luoyi']
  for (const name of names) {
    for (const script of scripts) {
      // The first example speaks for its script; a script without examples is tried with an empty
      // question.
      const question = script.examples[0] ?? ''
      const glance = glanceAt(world, sampleId[name], { question })
      const { text } = replyTo({ glance, script, mayRead: true })
      // Finds braces that were not filled in and values that leaked into the text. The \b keeps 10
      // 公里 from matching, while a lone 0 公里 does.
      expect(text, `${name}: ${question}`).not.toMatch(/[{}]|undefined|null|NaN|Infinity|\b0 (公里|次|组)/)
      // Requires a space between Han characters and digits, and rejects a line that ends in a
      // dash, as a list item without content would. The m flag applies this to each line, not just
      // the last.
      expect(text, `${name}: ${question}`).not.toMatch(/\p{Script=Han}\d|\d\p{Script=Han}|- ?$/mu)
    }
  }
})

test('a conversation is called after its first question', () => {
  // The title stops at 、 here and at ？ in the next row, while a name in 「」 is taken instead of the
  // sentence around it.
  expect(titleFor('这场比赛跑得怎么样、从哪公里开始掉')).toBe('这场比赛跑得怎么样')
  expect(titleFor('明天练什么？我有点累')).toBe('明天练什么')
  expect(titleFor('分析2026-12-23训练「6 × 1000 米」的负荷、完成度，给下次训练建议。')).toBe('6 × 1000 米')
  // Relies on the order of the library: another question in first place would need another title
  // here.
  expect(titleFor(questionLibrary[0]!.questions[0]!.prompt)).toBe('马拉松专项耐力够吗')
})
