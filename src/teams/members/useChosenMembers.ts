import { ref } from 'vue'
import type { NamedMember } from '@/training/teams/own-teams'

/** The members that are selected in the roster, to put them into a training group, give them a role or remove them */
export function useChosenMembers() {
  const isChoosing = ref(false)
  const chosen = ref<readonly number[]>([])
  const isAssigning = ref(false)
  return {
    isChoosing,
    chosen,
    isAssigning,
    begin() {
      chosen.value = []
      isChoosing.value = true
    },
    end() {
      isChoosing.value = false
      chosen.value = []
    },
    toggle({ userId }: NamedMember) {
      const others = chosen.value.filter((id) => id !== userId)
      chosen.value = others.length < chosen.value.length ? others : [...chosen.value, userId]
    },
    /** Asks for a single member's training group, without selecting members in the roster */
    assign({ userId }: NamedMember) {
      chosen.value = [userId]
      isAssigning.value = true
    },
  }
}
export type ChosenMembers = ReturnType<typeof useChosenMembers>
