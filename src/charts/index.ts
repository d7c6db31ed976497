export * from './colors'
export * from './context'
