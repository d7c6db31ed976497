import causes from '../data/causes.json'
import sides from '../data/sides.json'
import { learner } from './examples.ts'
import { basisOfSigns, signsOf } from './signs.ts'

/** 我睡得挺好的, 昨晚喝了点酒: what a runner adds of what may have brought it on, be it so or not */

interface Added {
  cause: (typeof causes)[number]
  isSo: boolean
}

const added = learner<Added | null>(
  () => [
    ...causes.flatMap((cause) => {
      const [so, not] = [true, false].map((isSo) => ({ cause, isSo })) as [Added, Added]
      return [
        ...cause.told.map((text) => ({ text, of: so })),
        ...cause.denied.map((text) => ({ text, of: not })),
      ]
    }),
    ...Object.values(sides)
      .flat()
      .map((text) => ({ text, of: null })),
  ],
  signsOf,
  basisOfSigns,
)
export const causesLearned = added.prepare

const SURE = 0.5

const sentencesOf = (said: readonly string[]) =>
  said.flatMap((text) =>
    text
      .replaceAll(/\[[做停]：[^\]]*\]|\[资料[^\]]*\]/g, '')
      .split(/[。\n]+/)
      .map((sentence) => sentence.trim())
      .filter((sentence) => sentence && !/^[|-]/.test(sentence)),
  )

/** 天热、没睡好、咖啡都会高几下: of several causes the others */
function others(sentence: string, named: RegExp): string | null {
  const parts = sentence.split(/(?<=、|，或者|或者)/)
  const left = parts.filter((part) => !named.test(part))
  if (parts.length < 2 || left.length !== parts.length - 1) return null
  return left.join('').replace(/(、|，?或者)$/, '')
}

const SAYS_WHY = /多半|常常?(是|因为|来自)|因为|都会|在于|多在/

/**
 * What that makes of an ache, a tiredness or a figure: it was that, or what else it may be. Of what isn't the body only a
 * cause counts that he has named himself.
 */
export function causeSaid(
  text: string,
  { before = '', why, said }: Record<'why' | 'said', readonly string[]> & { before?: string },
  isOfBody: boolean,
): string | null {
  const [meant] = added.meaningOf(text)
  if (!meant?.of || meant.likelihood < SURE) return null
  const { cause, isSo } = meant.of
  const named = new RegExp(cause.named)
  // 睡了三个小时 after 昨晚失眠 is how much, not why.
  if (isSo && named.test(before)) return null
  const causes = [...sentencesOf(why), ...sentencesOf(said).filter((sentence) => SAYS_WHY.test(sentence))]
  const itself = causes.find((sentence) => named.test(sentence))
  if (isSo) return itself || isOfBody ? cause.so : null
  const rest = itself && others(itself, named)
  if (rest) return `${cause.not}，再看别的：${rest}。`
  const other = isOfBody ? causes.find((sentence) => !named.test(sentence)) : null
  return other ? `${cause.not}，${other}。` : null
}
