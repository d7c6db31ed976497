/**
 * Lists the library's tabs; `as const` lets `LibraryTab` derive from their values.
 */
export const LIBRARY_TABS = [
  { value: 'store', label: '逛书店' },
  { value: 'feed', label: '书友圈' },
  { value: 'mine', label: '我的书架' },
  { value: 'uploads', label: '上传的书' },
] as const
export type LibraryTab = (typeof LIBRARY_TABS)[number]['value']
