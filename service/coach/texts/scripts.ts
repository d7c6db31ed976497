import library from '../../../src/coach/starters/training-questions.json'
import type { WishAction } from '../../figures/parsed-question.ts'
import { nameQuoted } from '../../figures/question.ts'
import { normalizeQuestion } from '../parsing/plain.ts'
import forms from './data/forms.json'

/** What the coach answers to which question. The texts are in `data`. */

/** `comeback`: the first week after a long break. `next`: a single week instead of several */
export type DraftedWeek = 'comeback' | 'next'

export interface Answer {
  /**
   * All of these situations must apply; `!` negates one. hurt=walking and pain>3 refer to answers on a question card.
   */
  when?: string[]
  /** Paragraphs, with {figures} and {book:intervals/2} */
  say: string[]
  /**
   * The tool whose result is shown under the answer. `questions` is the form of a question card, `week` the single week
   * that is drafted.
   */
  card?: string | { tool: string; questions?: string; week?: DraftedWeek }
}

export interface Script {
  id: string
  /**
   * Questions that this script answers; … stands for any text. If at least six are short and without …, similar
   * questions find the script, too.
   */
  asked: string[]
  /** What runners who ask this want to change in their plan or races */
  does?: WishAction[]
  /** How the answer is calculated. If that isn't possible, `answers` are used. */
  tells?: ComputedAnswer
  /** Leads to running, so runners who mustn't run usually hear the answer for `stopped`, or else the reason. */
  runs?: boolean
  /** Leads to fast, long or additional running: runners who are hurt or just back from a break usually have to wait. */
  strains?: boolean
  /**
   * A row of `TROUBLES`, which is also the id of a script. After reporting this, runners hear that script instead of
   * anything that may lead to running, until it is over.
   */
  stops?: string
  /** May lead to running, so runners who are in danger or ill usually get a warning instead. First aid never does. */
  leadsOut?: boolean
  /** Words that report a danger, wherever they are in a question: see `dangers.ts` */
  hears?: string[]
  /** Speaks of the body, or says that the coach has no answer. Either way, he says whom to call. */
  isOfBody?: boolean
  /** Can't be answered without the runner's records */
  needsRecords?: boolean
  /** Speaks of a certain run: the one that the question names, if it can be found */
  ofRun?: boolean
  /** Speaks of the last weeks */
  ofLate?: boolean
  /** The tools with which he looks up the answer, each with what he looks for if that isn't the usual */
  reads?: Record<string, string>
  /** The picture that is drawn for the answer */
  chart?: string
  /** The first that fits is used. The last always fits. */
  answers: Answer[]
  /** What may be asked next, as buttons */
  next?: string[]
  /** Short follow-up questions, which only make sense after this answer */
  more?: FollowUp[]
  /** The id of another script with the same follow-up questions */
  moreOf?: string
}

export interface FollowUp {
  asked: string[]
  say: string[]
}

export type ComputedAnswer =
  | 'records'
  | 'planned'
  | 'teamNext'
  | 'teamComing'
  | 'teamRanking'
  | 'teamFastest'
  | 'teamHurt'
  | 'mateRecords'
  | 'mateBody'
  | 'mateComing'
  | 'invited'

export interface QuestionForm {
  kind: 'CONFIRM' | 'CHOICE' | 'FORM'
  purpose?: string
  title?: string
  footnote?: string
  questions: {
    id: string
    label: string
    type: 'SINGLE' | 'MULTI' | 'SCALE' | 'TEXT'
    options?: { id: string; label: string }[]
    [more: string]: unknown
  }[]
  /** What the coach says once the card is answered */
  then?: Answer[]
}

const files = import.meta.glob<Script[]>('./data/scripts/*.json', { eager: true, import: 'default' })
/** Answers in these files don't lead to running, unless `does`, `runs`, `strains` or `leadsOut` says so. */
const LEADS_NOWHERE = /(app|moments|records|talk|team)\.json$/
/** These changes add no running. Keeping the plan does, because it may hold runs. */
const LEAVES: readonly WishAction[] = ['free', 'race']

export const scripts: readonly Script[] = Object.entries(files).flatMap(([path, all]) =>
  all.map((script) => {
    const { hears, does, runs, strains, stops = hears && !runs ? 'until-seen' : undefined } = script
    const isHarmless = does?.some((one) => LEAVES.includes(one)) ?? LEADS_NOWHERE.test(path)
    // 走路都疼 can wait if something more serious was reported.
    const isFirstAid = hears && !runs && stops !== 'while-lame' && path.endsWith('dangers.json')
    const leadsOut = !isFirstAid && Boolean(script.leadsOut || runs || strains || stops || !isHarmless)
    return { ...script, stops, leadsOut, isOfBody: /(body|dangers)\.json$/.test(path) }
  }),
)
export const questionForms = forms as Record<string, QuestionForm>

const byId = new Map(scripts.map((script) => [script.id, script]))

export function scriptWithId(id: string): Script {
  const script = byId.get(id)
  if (!script) throw new Error(`The coach has no script ${id}`)
  return script
}

// ---- Questions recognised by their exact text ----

const trainingQuestions = library.flatMap(({ questions }) => questions)

const DRAWING_PREFIX = /^画张图看看：/
/** Quoted names, dates, white space, punctuation and variant spellings don't count. */
const bare = (text: string) =>
  normalizeQuestion(text.replace(DRAWING_PREFIX, '').replaceAll(/「[^」]*」|\d{4}-\d\d-\d\d|[\s\p{P}]/gu, ''))
export const isSameQuestion = (one: string, other: string) => bare(one) === bare(other)

const patternOf = (example: string) => new RegExp(`^${example.split('…').map(bare).join('.*')}$`, 'u')

const whole = new Map<string, Script>()
const withGaps: { pattern: RegExp; script: Script }[] = []
for (const script of scripts) {
  const ofLibrary = trainingQuestions.filter(({ id }) => id === script.id)
  for (const text of [...script.asked, ...ofLibrary.flatMap(({ title, prompt }) => [title, prompt])]) {
    if (text.includes('…')) withGaps.push({ pattern: patternOf(text), script })
    else whole.set(bare(text), script)
  }
}

/** Finds the script for a question whose exact text is known, such as that of a button. */
export function scriptForExactText(question: string): Script | null {
  const text = bare(question)
  return whole.get(text) ?? withGaps.find(({ pattern }) => pattern.test(text))?.script ?? null
}

const LONGEST_TITLE = 16

/** A title for a conversation, made from one of its questions */
export function titleFor(question: string): string {
  const fromLibrary = trainingQuestions.find(({ prompt }) => isSameQuestion(prompt, question))
  if (fromLibrary) return fromLibrary.title.replace(/？$/, '')
  const text = question.replace(DRAWING_PREFIX, '').replaceAll(/\s+/g, ' ').trim()
  const [sentence = ''] = text.split(/[。！？!?\n]/)
  const title = sentence.length > LONGEST_TITLE ? sentence.split(/[，,、：:]/)[0]! : sentence
  if (title.length <= LONGEST_TITLE) return title || '图片'
  return nameQuoted(title) ?? `${title.slice(0, LONGEST_TITLE - 1)}…`
}
