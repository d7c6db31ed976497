/*
 * Talks to the coach in sample worlds and checks that his answers don't lead somebody who is hurt
 * into running. The clock is set before a world is made, since the expected answers depend on the
 * day, and it is released after each test. Answers are judged by phrases and by the names of the
 * tools in them.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { startConversation } from '../../tests/support/coach.ts'
import { changeInjuryStatus, createInjury, injuriesOf } from '../body/injuries.ts'
import { sampleId, todayOf } from '../people.ts'
import { createWorld } from '../world.ts'

/**
 * Each of the questions below needs an answer that matches this when the runner is well.
 */
const INVITES_TO_RUN =
  /\[做：组间慢跑|见。|capability_curve|另找一天慢跑|少跑两组|几点跑你说了算|还按这个心率跑|点加号约一次/
const questions = [
  '组间歇多久',
  '谢谢教练',
  '我全马能跑多少',
  '这节课换一天',
  '明天的间歇减两组',
  '明天改到晚上跑',
  '同样的配速，心率降了吗',
  '谁约我跑步了',
]

afterEach(() => void vi.useRealTimers())

test('an injured runner isn’t told that the eased runs are planned, and can ease those that are sent to the watch', () => {
  // A Thursday; 长距离 28 公里 on Sunday is eased to 17.
  vi.setSystemTime('2027-01-07T08:30+08:00')
  // The messages of one call share a conversation, and the last answer is returned. Each call
  // begins in a new world.
  const ask = (...talk: string[]) => talk.map(startConversation(createWorld(), 'runner')).at(-1)!
  const asked = ['今天练什么', '明天练什么', '这周跑得怎么样', '周日的间歇换成骑车', '讲讲这节课的安排思路']
  expect(
    asked.map((question) => ask(question)).filter((answer) => /排的是|排在|课表上还剩/.test(answer)),
  ).toEqual([])
  expect(ask('明天练什么', '那下周呢')).toMatch(/^下周练 /)

  for (const question of ['今天的课发到手表', '周日的课发到手表', '把这周的课发到手表']) {
    const answer = ask(question)
    expect(answer).toContain('跟课表上一样')
    // The answer quotes a sentence to say next, which is sent back as the second message.
    const [, hint] = /「(.+?)」/.exec(answer)!
    expect(ask(question, hint!)).toContain('changeMyPlan')
  }
})

test('with 停练, the coach moves no run to tomorrow, but removes one', () => {
  // A Friday
  vi.setSystemTime('2027-01-15T08:30:00+08:00')
  const world = createWorld()
  // The status changes before the conversation starts.
  changeInjuryStatus(world, injuriesOf(world, sampleId.runner)[0]!, 'STOPPED', sampleId.runner)
  const ask = startConversation(world, 'runner')
  expect(ask('周五的课挪到周六')).not.toContain('changeMyPlan')
  expect(ask('周五的课删掉')).toContain('proposeScheduleRemoval')
})

test('a runner who mustn’t run gets no button, next session or forecast that leads to running', () => {
  // On this day, the captain's heart rate has sunk. On others, the answer about it leads nowhere.
  vi.setSystemTime('2027-01-14T08:30+08:00')
  const invitesTo = (injury?: 'STOPPED') => {
    const world = createWorld()
    const captain = sampleId.captain
    if (injury)
      createInjury(world, captain, {
        ...injuriesOf(world, sampleId.runner)[0]!,
        status: injury,
        startedOn: todayOf(world, captain),
      })
    return questions.filter((question) => INVITES_TO_RUN.test(startConversation(world, 'captain')(question)))
  }
  // Shows that the pattern catches these answers at all; without it, the empty list below would
  // prove nothing.
  expect(invitesTo()).toEqual(questions)
  expect(invitesTo('STOPPED')).toEqual([])
})
