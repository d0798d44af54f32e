export { clsx as joinClassNames } from 'clsx'
