import { computed, nextTick, ref, shallowRef, type Ref } from 'vue'
import type { MentionTeam } from '@/lib/api/coach'
import type { ApiEnvelope } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import { isForInputMethod } from '@/lib/input-method'
import { useFloatingLayer } from '@/ui'
import { mayMeanCoach } from '../../coach-mention'
import {
  coachCandidate,
  findMention,
  isCoach,
  rankMentions,
  type ActiveMention,
  type MentionCandidate,
} from './mention'

const STEPS: Partial<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 }
/** These keys act on the list while it is open; after any other key, the caret may have moved. */
const LIST_KEYS = new Set(['Escape', 'ArrowUp', 'ArrowDown', 'Enter', 'Tab'])

/** The people who can be mentioned in a conversation */
export interface MentionDirectory {
  /** The heading of the list */
  title: string
  /** For screen readers */
  label: string
  key: readonly unknown[]
  load: () => Promise<ApiEnvelope<MentionTeam[]>>
  /** The hint below the coach's name; only set if he can be mentioned, too */
  coach?: string
  onChoose?: (person: MentionCandidate) => unknown
}

/** Suggests whom to mention while a name is typed after an at sign. */
export function useAiMentionPicker(
  field: Readonly<Ref<HTMLTextAreaElement | null>>,
  text: Ref<string>,
  people: () => MentionDirectory | undefined,
) {
  const isAsked = ref(false)
  const {
    data: directory,
    error,
    refetch,
  } = useRead(
    () => people()?.key ?? [],
    () => people()!.load(),
    { when: isAsked },
  )
  const mentionTeams = computed(() => directory.value ?? [])

  const activeMention = shallowRef<ActiveMention | null>(null)
  const mentionIndex = ref(0)
  const mentionCandidates = computed(() => {
    if (!activeMention.value) return []
    const { query } = activeMention.value
    const found = rankMentions(mentionTeams.value, query)
    const coach = people()?.coach
    return coach && mayMeanCoach(query) ? [coachCandidate(coach), ...found] : found
  })
  const mentionOpen = computed(() => mentionCandidates.value.length > 0)

  const closeMention = () => {
    activeMention.value = null
  }
  useFloatingLayer(() => mentionOpen.value, { onBack: closeMention })

  function syncMentionState() {
    const caret = field.value?.selectionStart ?? text.value.length
    const found = field.value && findMention(field.value.value, caret)
    if (found?.query !== activeMention.value?.query) mentionIndex.value = 0
    activeMention.value = found
    if (!found || !people()) return
    isAsked.value = true
    if (error.value) void refetch()
  }

  async function chooseMention(person: MentionCandidate) {
    const mention = activeMention.value
    if (!mention) return
    people()?.onChoose?.(person)
    const textBefore = text.value.slice(0, mention.start)
    // The coach is only recognised after a space, or at the start of the text.
    const gap = isCoach(person) && /\S$/.test(textBefore) ? ' ' : ''
    const before = `${textBefore}${gap}@${person.displayName} `
    text.value = before + text.value.slice(mention.start + 1 + mention.query.length)
    closeMention()
    await nextTick()
    field.value?.focus()
    field.value?.setSelectionRange(before.length, before.length)
  }

  /** True if the key was for the list or the input method, and must do nothing else */
  function handleMentionKeydown(event: KeyboardEvent): boolean {
    if (isForInputMethod(event)) return true
    if (!mentionOpen.value) return false
    const { key } = event
    const { length } = mentionCandidates.value
    const step = STEPS[key]
    const isChoice = key === 'Tab' || (key === 'Enter' && !event.metaKey && !event.ctrlKey)
    if (step) mentionIndex.value = (mentionIndex.value + step + length) % length
    else if (isChoice) void chooseMention(mentionCandidates.value[mentionIndex.value]!)
    else if (key === 'Escape') {
      event.stopPropagation()
      closeMention()
    } else return false
    event.preventDefault()
    return true
  }

  function handleMentionKeyup({ key }: KeyboardEvent) {
    if (!LIST_KEYS.has(key)) syncMentionState()
  }

  return {
    mentionIndex,
    mentionCandidates,
    mentionOpen,
    /** A runner in several teams may know two people with the same name. */
    showMentionTeamName: computed(() => mentionTeams.value.length > 1),
    syncMentionState,
    chooseMention,
    closeMention,
    handleMentionKeydown,
    handleMentionKeyup,
  }
}
