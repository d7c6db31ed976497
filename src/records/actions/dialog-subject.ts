import { ref, shallowRef } from 'vue'

/** What a dialog is about. It stays while the dialog closes, so that nothing on it vanishes early. */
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
