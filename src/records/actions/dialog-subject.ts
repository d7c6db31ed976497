import { ref, shallowRef } from 'vue'

/** What a dialog is about. The subject stays while the dialog closes, so that nothing in the dialog vanishes early. */
export function dialogSubject<Subject>() {
  const subject = shallowRef<Subject | null>(null)
  const isOpen = ref(false)
  return {
    subject,
    isOpen,
    show(next: Subject) {
      subject.value = next
      isOpen.value = true
    },
  }
}
