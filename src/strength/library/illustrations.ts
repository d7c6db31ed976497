import type { ExerciseLibraryEntry } from '@/training/strength/library'

export interface IllustrationCredit {
  /** A path on this site */
  src: string
  source?: string
  sourceUrl?: string
  author: string
  license: string
  licenseUrl?: string
  /** The English name of the exercise for which the picture was chosen */
  matchedName: string
  /** `original`: drawn for this library; `wger`: taken from the open exercise database wger */
  sourceType: 'original' | 'wger'
  provenance?: string
  changes?: string
}

const drawn = (id: string, matchedName: string): IllustrationCredit => ({
  src: `/exercise-illustrations/original/${id}.svg`,
  author: 'Strivon',
  license: 'Strivon 自有素材',
  matchedName,
  sourceType: 'original',
  provenance: '按动作说明自行绘制的两个姿势',
})

export const EXERCISE_ILLUSTRATION_CREDITS: Record<string, IllustrationCredit> = {
  '0652': drawn('0652', 'pull-up'),
  '0662': drawn('0662', 'push-up'),
  '1373': drawn('1373', 'bodyweight standing calf raise'),
}

const SOURCE_LABELS = { original: 'Strivon 原创绘制', wger: 'wger 原图' }
const PICTURE = /^\/exercise-illustrations\/(wger|original)\/(\d{4})\.(?:png|jpe?g|webp|svg)$/

const isGiven = (text: string | undefined) => Boolean(text?.trim())
export const isSecureAddress = (address: string | undefined): address is string =>
  Boolean(address?.startsWith('https://'))

/**
 * An illustration is only shown with everything that its licence requires, and only for the exercise it was chosen for.
 */
export function validIllustrationCredit(
  { id, name }: Pick<ExerciseLibraryEntry, 'id' | 'name'>,
  credits = EXERCISE_ILLUSTRATION_CREDITS,
): IllustrationCredit | null {
  const credit = credits[id]
  if (!credit || credit.matchedName !== name) return null
  const [, folder, pictureId] = PICTURE.exec(credit.src) ?? []
  if (folder !== credit.sourceType || pictureId !== id) return null
  if (!isGiven(credit.author) || !isGiven(credit.license)) return null
  const isTraceable =
    credit.sourceType === 'original'
      ? isGiven(credit.provenance)
      : isSecureAddress(credit.sourceUrl) && isSecureAddress(credit.licenseUrl) && isGiven(credit.changes)
  return isTraceable ? { ...credit, source: credit.source?.trim() || SOURCE_LABELS[credit.sourceType] } : null
}
