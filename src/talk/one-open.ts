import type { Ref } from 'vue'

/**
 * Keeps at most one of several dialogs open: put `v-bind="opens('cheer')"` on each. A dialog that closes after another
 * one has opened changes nothing.
 */
export const exclusiveDialogs =
  <Key extends string>(opened: Ref<Key | null>) =>
  (which: Key) => ({
    open: opened.value === which,
    'onUpdate:open': (isOpen: boolean) => {
      if (!isOpen && opened.value === which) opened.value = null
    },
  })
