/*
 * Asks the pacing tellers in Chinese about sample people from a fresh world and checks the opening
 * line of each answer. The newcomer serves mostly for the cases where too little is known to
 * answer.
 */
import { expect, test } from 'vitest'
import { glanceAt } from '../../figures/glance.ts'
import { createWorld } from '../../index.ts'
import { sampleId } from '../../people.ts'
import { plain } from '../reading/plain.ts'
import { pacingTellers } from './pacing.ts'

const world = createWorld()
/**
 * Questions pass through plain before they are asked. A teller that returns null shows up as
 * undefined here, which is what the toBeUndefined checks rely on.
 */
const first = (name: keyof typeof sampleId, teller: string, question: string) =>
  pacingTellers[teller]!(glanceAt(world, sampleId[name], { question: plain(question) }))?.[0]

test('a race is begun a little slower than it is run, also where another time or a part of it is named', () => {
  // 3:05 for a marathon is about 263 seconds a kilometre, and three to six more make 4:26–4:29.
  expect(first('runner', 'race-beginning', '全马305 前5公里跑多少')).toBe(
    '前 5 公里跑 4:26–4:29/公里，别更快。',
  )
  expect(first('runner', 'race-beginning', '全马305 头十公里呢')).toMatch(/^前 10 公里跑 4:26/)
  expect(first('runner', 'race-beginning', '全马305 前半程配速多少')).toMatch(/^前半程跑 4:26/)
  expect(first('newcomer', 'race-beginning', '前五公里跑多少')).toBeUndefined()
})

test('nobody is sent after a pacer who runs another race than theirs', () => {
  expect(first('runner', 'which-pacer', '跟440的兔子还是445的')).toMatch(/^都不跟，太慢了，跟 \d:\d\d 的。$/)
  expect(first('runner', 'which-pacer', '跟230的兔子行吗')).toMatch(/^不跟，太快了/)
  expect(first('newcomer', 'which-pacer', '跟哪个兔子')).toBeUndefined()
})

test('an easy pace, what is carried and what is burned are reckoned from what the question names', () => {
  expect(first('runner', 'easy-pace-named', '慢跑跑7分10行吗')).toMatch(/^可以，/)
  expect(first('runner', 'easy-pace-named', '慢跑跑330快不快')).toMatch(/^快了，/)
  expect(first('runner', 'run-supplies', '跑32公里带几个胶')).toMatch(/^带 \d 支胶、\d 小瓶水，32 公里/)
  expect(first('runner', 'run-supplies', '跑12公里带几个胶')).toMatch(/^带一瓶水就够/)
  // 120 斤 are 60 kilograms, times 5 kilometres makes 300, and 300 / 230 rounds to 1.3 bowls.
  expect(first('newcomer', 'burned', '我120斤 跑5公里消耗多少')).toBe('大约 300 大卡，合 1.3 碗米饭。')
  expect(first('newcomer', 'burned', '跑步消耗大吗')).toBeUndefined()
})
