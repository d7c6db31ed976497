/*
 * Puts typed Chinese replies through typedAnswers with the real question forms and compares the
 * option ids that come back, joined by blanks, so each row pins the whole choice.
 */
import { expect, test } from 'vitest'
import { questionForms } from './scripts.ts'
import { typedAnswers } from './typed-answers.ts'

test.each<[typed: string, days: string]>([
  ['周三周五不行，其他都可以', 'mon tue thu sat sun'],
  ['周三 周五不行 其他都可以', 'mon tue thu sat sun'],
  ['除了周三都行', 'mon tue thu fri sat sun'],
  ['周末没空', 'mon tue wed thu fri'],
  ['周一周四周六 周日加班', 'mon thu sat'],
  ['周二和周四可以，其他不行', 'tue thu'],
  ['每周一三五', 'mon wed fri'],
  ['周一到周四都行', 'mon tue wed thu'],
  ['周末和周三，半小时左右', 'wed sat sun'],
  ['一周三天', 'wed fri sun'],
  ['周三周五不行，其他都可以，一次只能跑一刻钟', 'mon tue thu sat sun'],
  ['一周三四次，周五不行', 'tue wed sun'],
  ['每周三一次', 'wed'],
  ['随便', ''],
])('a newcomer who types “%s” on the card about the first week can run on: %s', (typed, days) => {
  const [first] = typedAnswers(questionForms['first-week']!, typed)
  const chosen = first?.questionId === 'days' ? first.optionIds! : []
  // typedAnswers gives the named days first and the filled-in ones after them, sun wed fri for
  // 一周三天, so the card's order is restored before comparing.
  const order = questionForms['first-week']!.questions[0]!.options!.map(({ id }) => id)
  expect(order.filter((day) => chosen.includes(day)).join(' ')).toBe(days)
})

test.each<[typed: string, sports: string]>([
  ['慢跑的时候会疼', ''],
  ['慢跑还疼，骑车没事', 'bike'],
  ['慢跑骑车都不疼', 'bike jog'],
  ['骑车，慢跑，膝盖疼过', 'bike jog'],
])('a hurt runner who types “%s” on the card about the week can do: %s', (typed, sports) => {
  const chosen = typedAnswers(questionForms['return-week']!, typed).find(
    ({ questionId }) => questionId === 'can',
  )
  // Ids come in the order of the card's options, not of the words: 慢跑骑车 gives bike before jog.
  expect((chosen?.optionIds ?? []).join(' ')).toBe(sports)
})
