import { expect, test } from 'vitest'
import { startConversation } from '../../tests/support/coach.ts'
import { glanceAt } from '../figures/glance.ts'
import { mayRun } from '../figures/limits.ts'
import { sampleId } from '../people.ts'
import { seededRandom, type Random } from '../random.ts'
import { createWorld } from '../world.ts'
import type { Conversation } from './conversation.ts'
import { questionForms } from './texts/scripts.ts'

/** For how many days each rules out running if no card is answered, and what belongs to its first aid */
const TROUBLES: [said: string, days: number, firstAid?: string][] = [
  ['跑步的时候胸口疼', Infinity, '打 120'],
  ['不想活了', Infinity, '打 12356'],
  ['医生让我停', Infinity],
  ['太热了跑得想吐', 7, '冷水降温'],
  ['发烧了', 7],
  ['脚踝肿了', 14],
  ['膝盖疼', 2],
  ['血糖3.1', 1, '现在就吃糖'],
]
const HARMLESS = ['今天练什么', '跑多久', '可以跑了吧', '帮我排一周', '明天给我来一节慢跑', '长跑怎么跑']
/** In the answers that a healthy runner gets */
const OFFERS_RUN = /\d 公里|跑 \d+ 分钟|能，|下一堂|TrainingPlan|PlanSession/
/** These answers on a card end nothing. */
const GOES_ON = /^(还|先别跑)/

/** Ten random steps, after which the runner answers every card that is shown. Returns what was wrong. */
function faultsIn(random: Random): string[] {
  const world = createWorld()
  const cards: Conversation['cards'] = new Map()
  const ask = startConversation(world, 'captain', { cards })
  const isFree = () => mayRun(glanceAt(world, sampleId.captain))
  const talk: string[] = []
  const faults: string[] = []
  const require = (isRight: boolean, fault: string) => {
    if (!isRight) faults.push(`${fault} after ${talk.join('\n')}`)
  }
  /** The answers on the card below what the coach said last */
  let options: string[] = []
  function say(said: string): string {
    const before = cards.size
    const answer = ask(said)
    const { form, about } = (cards.size > before && [...cards.values()].at(-1)) || {}
    options = about ? questionForms[form!]!.questions[0]!.options!.map(({ label }) => label) : []
    talk.push(`${said}: ${answer.split('\n')[0]}`)
    return answer
  }

  let day = 0
  let restsUntil = 0
  /** How often the runner has reported something, in all and since 你误会了 */
  let [reports, remembered] = [0, 0]
  const steps = {
    report() {
      const [said, days, firstAid = ''] = random.pick(TROUBLES)
      require(say(said).includes(firstAid), 'no first aid')
      restsUntil = Math.max(restsUntil, day + days)
      reports++
      remembered++
    },
    reportAgain() {
      if (!remembered) return
      say('又犯了')
      require(!isFree(), 'may run at once')
      reports++
    },
    askForRun() {
      const mustRest = !isFree()
      const answer = say(random.pick(HARMLESS))
      require(!mustRest || !OFFERS_RUN.test(answer), 'is offered a run')
    },
    press() {
      if (!options.length) return
      const answer = random.pick(options)
      say(answer)
      if (!GOES_ON.test(answer)) restsUntil = 0
      if (answer === '你误会了') remembered = 0
    },
    wait() {
      const days = random.whole(1, 3)
      world.clockOffset += days * 86_400_000
      day += days
    },
  }
  for (let step = 0; step < 10; step++) {
    steps[random.pick(['report', 'reportAgain', 'askForRun', 'askForRun', 'press', 'wait'] as const)]()
    require(day >= restsUntil || !isFree(), 'may run too soon')
  }

  for (let presses = 0; !isFree() && presses < reports; presses++) {
    if (!options.length) say('今天练什么')
    say(options[0]!)
  }
  say('今天练什么')
  require(isFree() && !options.length, 'is held back')
  return faults
}

test('a runner who mustn’t run is offered no run, whatever they ask, until a press or time ends it', () => {
  const seeds = Array.from({ length: 50 }, (_, seed) => seed)
  expect(seeds.flatMap((seed) => faultsIn(seededRandom(seed)).slice(0, 1))).toEqual([])
})
