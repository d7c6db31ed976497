export { changedFields, conflictingFields, isSame, mergeFields, mergeValue } from './changes'
export { leaveField } from './enter'
export { askToOverwrite, useForm, type Form } from './useForm'
export { useUnsavedWork, type UnsavedWork } from './unsaved'
