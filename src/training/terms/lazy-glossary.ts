import { shallowRef } from 'vue'

/** Undefined until `loadGlossary` was called and has loaded it */
export const glossary = shallowRef<typeof import('./term-lookup')>()

/** For texts that are complete without explanations, so a failure isn't reported. */
export const loadGlossary = () =>
  import('./term-lookup').then(
    (lookup) => void (glossary.value = lookup),
    () => {},
  )
