import { expect, test } from 'vitest'
import { createWorld } from '../index.ts'
import { sampleId, type SampleName } from '../people.ts'
import questionLibrary from '../../src/coach/starters/training-questions.json'
import library from './data/questions.json'
import { replyTo } from './answers.ts'
import { figure, situations } from './figures/index.ts'
import { glanceAt } from './glance.ts'
import { passageAt } from './passages.ts'
import {
  figureExamples,
  questionForms,
  scriptFor,
  scripts,
  titleFor,
  whenHurt,
  dayWithoutRun,
} from './scripts.ts'
import { readTools } from './tools.ts'

test('every question that the app or a text offers finds its answer, and so do those that runners type', () => {
  const trainingQuestions = questionLibrary.flatMap(({ questions }) => questions)
  const expected = [
    ...scripts.flatMap(({ id, examples }) => examples.map((text) => [text, id] as const)),
    ...trainingQuestions.map(({ id, prompt }) => [prompt, id] as const),
    ['昨天的训练怎么样？', 'last-run'],
    ['分析「江湾公园晨跑」，2026-12-20', 'last-run'],
    ['画张图看看： 下周练什么', 'next-week'],
    ['跑着跑着胸口疼，正常吗', 'danger-heart'],
    ['我左脚跟腱早上紧', 'pain'],
    ['给我讲讲乳酸阈值', 'threshold'],
    ['腿酸得很', 'sore'],
    ['最近睡得不好，要不要减量', 'sleep'],
    ['春季马拉松能跑进三小时吗', 'now-able'],
    ['6×1000 米第四组心率多少', 'reps'],
    ['三周后比赛怎么安排', 'taper'],
    ['教练你觉得我有天赋吗', 'fallback'],
  ] as const
  expect(expected.map(([text]) => [text, scriptFor(text).id])).toEqual(expected)

  const offered = [...scripts.flatMap(({ next = [] }) => next), ...library.skills.map(({ label }) => label)]
  expect(offered.filter((text) => scriptFor(text).id === 'fallback')).toEqual([])
})

test('the texts name nothing that doesn’t exist', () => {
  const answers = [...scripts, ...Object.values(questionForms)].flatMap((from) =>
    'answers' in from ? from.answers : (from.then ?? []),
  )
  const texts = [...answers.flatMap(({ say }) => say), ...Object.values(whenHurt), dayWithoutRun].join('\n')
  const named = [...texts.matchAll(/\{([^}]+)\}/g)].map(([, name]) => name!)
  for (const place of named.filter((name) => name.startsWith('book:'))) passageAt(place.slice(5))
  const figures = new Set(named.filter((name) => !name.startsWith('book:')))
  expect([...figures].filter((name) => !(name in figureExamples))).toEqual([])

  const words = answers.flatMap(({ when = [] }) => when).filter((word) => !/[=>]/.test(word))
  expect(words.map((word) => word.replace('!', '')).filter((word) => !(word in situations))).toEqual([])

  const tools = new Set(scripts.flatMap(({ reads = [] }) => reads.map(({ tool }) => tool)))
  const later = ['getWeather', 'listTeamActivities', 'listTeamPlans', 'searchStrengthExercises']
  expect([...tools].filter((tool) => !readTools[tool]).sort()).toEqual(later)
})

test('each figure can be reckoned for somebody on some day', () => {
  const world = createWorld()
  const unknown = new Set(Object.keys(figureExamples))
  const people: SampleName[] = ['runner', 'veteran', 'member', 'luoyi']
  const questions = ['上周三那次，5 公里 25 分钟', '记住我前天不能跑 8 公里', '这节课换一天']
  for (let daysAgo = 0; unknown.size && daysAgo < 28; daysAgo++) {
    const now = new Date(world.now().getTime() - daysAgo * 86_400_000)
    for (const name of people) {
      for (const question of questions) {
        const glance = glanceAt(world, sampleId[name], { question, now })
        for (const figureName of unknown) if (figure(glance, figureName) !== null) unknown.delete(figureName)
      }
    }
  }
  expect([...unknown]).toEqual([])
})

test('to each runner he says whole sentences, whatever is known of them', () => {
  const world = createWorld()
  const people: SampleName[] = ['runner', 'veteran', 'newcomer', 'member', 'rentian', 'luoyi']
  for (const name of people) {
    for (const script of scripts) {
      const question = script.examples[0] ?? ''
      const glance = glanceAt(world, sampleId[name], { question })
      const { text } = replyTo({ glance, script, mayRead: true })
      expect(text, `${name}: ${question}`).not.toMatch(/[{}]|undefined|null|NaN|Infinity|\b0 (公里|次|组)/)
      expect(text, `${name}: ${question}`).not.toMatch(/\p{Script=Han}\d|\d\p{Script=Han}|- ?$/mu)
    }
  }
})

test('a conversation is called after its first question', () => {
  expect(titleFor('这场比赛跑得怎么样、从哪公里开始掉')).toBe('这场比赛跑得怎么样')
  expect(titleFor('明天练什么？我有点累')).toBe('明天练什么')
  expect(titleFor('分析2026-12-23训练「6 × 1000 米」的负荷、完成度，给下次训练建议。')).toBe('6 × 1000 米')
  expect(titleFor(questionLibrary[0]!.questions[0]!.prompt)).toBe('马拉松专项耐力够吗')
})
