export { changedFields, conflictsOf, isSame, mergeFields, newer } from './changes'
export { askToOverwrite, useForm, type Form } from './useForm'
export { useUnsaved, type Unsaved } from './unsaved'
