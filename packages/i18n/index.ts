export { translate, translatePlural, type TextValues } from './translate.ts'
