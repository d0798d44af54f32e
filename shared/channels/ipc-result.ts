/** The answer to a request that can be refused. The error is a text that the user may read. */
export type IpcResult<Data extends object = object> = ({ success: true } & Data) | { success: false; error: string }
