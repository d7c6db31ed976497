import type { CoachContextRef } from '@/lib/api/coach'
import { readSaved, saveForRunner } from '@/lib/runner-storage'
import { joinTexts } from '@/talk/composer/draft'

/** A message that another page began and the runner completes */
interface BegunDraft {
  draft: string
  about?: CoachContextRef
}

/** The last one is stored, because the text in the composer outlasts a reload, too. */
const NAME = 'coach.begun-draft'
const lastBegun = () => readSaved(NAME) as BegunDraft | undefined

/** Adds the draft to the text in the composer, and removes the one before if the runner added nothing to it. */
export function withDraft(text: string, { draft, about }: BegunDraft): string {
  const typed = text.trimEnd()
  const before = lastBegun()?.draft.trimEnd()
  const isUntouched = before && typed.endsWith(before)
  saveForRunner(NAME, { draft, about })
  return joinTexts(isUntouched ? typed.slice(0, -before.length).trimEnd() : text, draft)
}

/**
 * What a conversation is about that begins with this text. The runner may change the draft, but not its beginning, which
 * names the team: 帮我把下面这些课原样录进团队课表（江湾跑团）
 */
export function subjectOfText(text: string): CoachContextRef | null {
  const { draft, about = null } = lastBegun() ?? {}
  return draft && text.trimStart().startsWith(draft.split('，')[0]!) ? about : null
}
