import { isSubagentTranscriptDataPart, isUIMessage, type ChatMessagePart } from '../model/index.ts'

/** Copies a message and its parts, so that a change of any part shows. What lies below the parts is shared, however large it is. */
export function cloneUIMessage<Value>(value: Value): Value {
  return isUIMessage(value) ? { ...value, parts: value.parts.map(cloneMessagePart) } : structuredClone(value)
}

function cloneMessagePart(part: ChatMessagePart): ChatMessagePart {
  // The entries of a transcript are edited in place.
  if (isSubagentTranscriptDataPart(part)) return { ...part, data: { parts: part.data.parts.map((entry) => ({ ...entry })) } }
  return { ...part }
}
