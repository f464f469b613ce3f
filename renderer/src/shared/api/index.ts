export * from './apiError'
export * from './errorNotice'
