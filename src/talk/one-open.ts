import type { Ref } from 'vue'

/**
 * Of several dialogs one is open at a time: `v-bind="opens('cheer')"` at each. What closes after another has taken its
 * place has nothing more to say.
 */
export const oneOpen =
  <Key extends string>(opened: Ref<Key | null>) =>
  (which: Key) => ({
    open: opened.value === which,
    'onUpdate:open': (isOpen: boolean) => {
      if (!isOpen && opened.value === which) opened.value = null
    },
  })
