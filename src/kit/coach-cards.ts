import { newMessage } from '@/coach/conversation/records'
import type { ChatMessage, FormAnswer } from '@/lib/api/chat'
import { turn } from './coach-turns'

/** What the coach hands over besides words, each in a conversation of its own */

const single = (id: string, label: string, options: Record<string, string>, more: object = {}) => ({
  id,
  label,
  type: 'SINGLE',
  options: Object.entries(options).map(([option, text]) => ({ id: option, label: text })),
  ...more,
})
const asks = (card: object) => [
  { name: 'askAthlete', result: JSON.stringify({ status: 'asked', cardId: 'card', ...card }) },
]

const CONSENT = {
  kind: 'CONFIRM',
  purpose: 'READ_TRAINING',
  questions: [
    single('read', '结合你的训练记录看，会说得准一些。可以看吗？', { yes: '可以看', no: '先不用' }),
  ],
  footnote: '只用在这段对话里。',
}
const CHOICE = {
  kind: 'CHOICE',
  questions: [
    single('run', '明天想怎么跑？', {
      easy: '轻松跑 5:15–5:40',
      tempo: '节奏跑 4:10–4:18',
      rest: '歇一天',
      more: '先把这周剩下的课看一遍再说',
    }),
  ],
}
const FORM = {
  kind: 'FORM',
  title: '养伤这一周',
  questions: [
    {
      id: 'pain',
      type: 'SCALE',
      label: '今天走路疼几分？',
      min: 0,
      max: 10,
      minLabel: '不疼',
      maxLabel: '走不了',
    },
    single(
      'can',
      '现在做什么不疼？',
      { walk: '快走', bike: '骑车', swim: '游泳', jog: '慢跑' },
      { type: 'MULTI', allowOther: true },
    ),
    { id: 'since', type: 'TEXT', label: '从哪天开始疼的？' },
  ],
}

const answerOf = (given: Partial<FormAnswer['answers'][number]>): FormAnswer => ({
  cardId: 'card',
  kind: null,
  purpose: null,
  answers: [{ questionId: 'read', optionIds: null, other: null, value: null, text: null, ...given }],
})
const answered = (text: string, given: Partial<FormAnswer['answers'][number]>) =>
  newMessage('user', text, { id: `answered-${text}`, formAnswer: answerOf(given) })

export const CARDS: Record<string, ChatMessage[]> = {
  可以看吗: turn('昨天练得怎么样？', '先问一句。', {}, asks(CONSENT)),
  选一个: turn('明天练什么？', '看你想怎么过这一天。', {}, asks(CHOICE)),
  几个问题: turn('帮我排一周', '先不排强度，问你三件事。', {}, asks(FORM)),
  答过了: [
    ...turn('昨天练得怎么样？', '先问一句。', {}, asks(CONSENT)),
    answered('可以看', { optionIds: ['yes'] }),
  ],
  说了别的: [
    ...turn('帮我排一周', '先不排强度，问你三件事。', {}, asks(FORM)),
    newMessage('user', '算了，先歇两天', { id: 'else' }),
  ],
}
