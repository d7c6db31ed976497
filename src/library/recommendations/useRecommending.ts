import { computed, effectScope, ref, shallowRef, type InjectionKey } from 'vue'
import { recommendationApi, type SentRecommendation } from '@/lib/api/chapter-recommendations'
import { useForm } from '@/lib/form'
import { businessCodeOf, dataOf } from '@/lib/requests/envelope'
import { useWrite } from '@/lib/requests/write'
import { isCrowdDismissed, rememberCrowdDismissed } from '../topics/crowd'

const MAX_CHARS = 200

/** Recommends a chapter or the guide to teams: the question, the note, sending and withdrawing */
function useRecommendation(title: string, chapter: number | null) {
  /** Once the runner has declined, no further chapter of the book asks them. */
  const declined = `rec|${title}`

  const phase = ref<'idle' | 'asking' | 'writing' | 'done' | 'withdrawn'>('idle')
  const teams = shallowRef<readonly { id: number; name: string }[]>([])
  /** `teamIds` is null until the runner changes the selection, which starts with all `teams`. */
  const blank = { note: '', teamIds: null as readonly number[] | null }
  const form = useForm(`recommend:${title}:${chapter ?? 'overview'}`, blank, { keepsDraft: true })
  const { values } = form
  const selected = computed(() => teams.value.filter(({ id }) => values.teamIds?.includes(id) ?? true))

  let isAsked = false
  async function ask() {
    if (isAsked || isCrowdDismissed(declined)) return
    isAsked = true
    try {
      const data = await dataOf(recommendationApi.ask(title, chapter))
      if (!data?.ask || !data.teams?.length) return
      teams.value = data.teams
      phase.value = 'asking'
    } catch {
      // Nobody expects the question, so the failure isn't shown.
    }
  }
  function toggle(id: number) {
    const ids = selected.value.map((team) => team.id)
    values.teamIds = ids.includes(id) ? ids.filter((one) => one !== id) : [...ids, id]
  }
  function decline() {
    rememberCrowdDismissed(declined)
    phase.value = 'idle'
  }

  const touches = () => [['library', 'recommended'], ['thoughts']]
  const sending = form.useWrite((sent: SentRecommendation) => recommendationApi.send(sent), {
    failed: '没推荐成，请稍后再试',
    texts: {
      'already-recommended': '这本书你已经推荐过了',
      'not-team-member': '已不在该跑团内',
      'thought-audience-required': '请选择要推荐给的跑团',
      'message-too-long': '这句话最多 200 个字',
      'message-contains-blocked-words': '含敏感词，请修改后重试',
      'invalid-recommend': '这里不能推荐',
    },
    touches,
    onFailed: (failure) => {
      if (businessCodeOf(failure) === 'already-recommended') phase.value = 'idle'
    },
  })
  let sentId: number | null = null
  async function send() {
    const body = values.note.trim().slice(0, MAX_CHARS) || null
    const answer = await sending.write({ title, chapter, body, teamIds: selected.value.map(({ id }) => id) })
    if (!answer) return
    sentId = answer.data?.id ?? null
    phase.value = 'done'
  }
  const withdrawing = useWrite(recommendationApi.withdraw, { failed: '没撤回，请稍后再试', touches })
  async function withdraw() {
    if (sentId !== null && (await withdrawing.write(sentId))) phase.value = 'withdrawn'
  }

  const isBusy = computed(() => sending.isSending.value || withdrawing.isSending.value)
  return { phase, teams, values, selected, isBusy, ask, toggle, decline, send, withdraw }
}

/**
 * The recommendations of the open book's chapters. Their state outlives the chapters, which come and go on the page.
 */
export function useChapterRecommendations(title: string) {
  const scope = effectScope()
  const begun = new Map<number | null, ReturnType<typeof useRecommendation>>()
  return (chapter: number | null) => {
    let one = begun.get(chapter)
    if (!one) begun.set(chapter, (one = scope.run(() => useRecommendation(title, chapter))!))
    return one
  }
}
export const CHAPTER_RECOMMENDATIONS: InjectionKey<ReturnType<typeof useChapterRecommendations>> =
  Symbol('recommending')
