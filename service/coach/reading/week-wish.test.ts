/*
 * Checks how the days that suit a runner build up over several messages, and which minutes count
 * as a limit on his time.
 */
import { expect, test } from 'vitest'
import { plain } from './plain.ts'
import { mostMinutes, weekTold } from './week-wish.ts'

test.each([
  [['一周只有周二周四晚上和周日早上有空 帮我排一下', '周四不行了 换成周五吧'], 'tue fri sun'],
  [['周三不行 其他都行 帮我排一周', '周末也不行'], 'mon tue thu fri'],
  [['帮我排个计划 别排周一', '周一要上夜班 周五也没空', '周一可以了'], 'mon tue wed thu sat sun'],
  [['我每周二四晚上能跑', '周日也行'], 'tue thu sun'],
  [['周末吧 平时忙'], 'sat sun'],
  [['周一三五能跑', '周三换周四'], 'mon thu fri'],
  [['我想周一三五跑 周末陪孩子'], 'mon wed fri'],
  [['周二周四吧', '周四我妈不在没人看娃 周六行吗'], 'tue sat'],
  [['第一次具体怎么跑'], ''],
])('after %j the days are %s', (said, days) => {
  // Each message is read against the week so far, and where weekTold gives null that week stands,
  // so order matters.
  const week = said.reduce((before, text) => weekTold(plain(text), before) ?? before, {
    days: [],
    busy: [],
  } as NonNullable<ReturnType<typeof weekTold>>)
  expect(week.days.join(' ')).toBe(days)
})

test('how long they have time is not how long they can run', () => {
  expect(['每次别超过半小时', '我能连着跑20分钟'].map(mostMinutes)).toEqual([30, 0])
})
