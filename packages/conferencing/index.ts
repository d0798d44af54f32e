export * from './conferencing-hosts.ts'
export * from './conferencing-provider.ts'
