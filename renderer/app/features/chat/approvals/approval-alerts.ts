import { isRecord } from '../../../base/storage/json.ts'
import { getDesktopApprovalFields, normalizeDesktopApprovalEntities, type FieldPath } from './approval-fields.ts'

/** A notice about a proposed change. */
export interface ApprovalAlert {
  content: string
  severity?: unknown
  target?: unknown
}

type InputTargetedAlert = ApprovalAlert & { target: { path: FieldPath } }

/** Which notices stand under a field of the input, and which above all fields. */
export function getDesktopApprovalAlertPlacement(input: unknown, alerts: unknown) {
  const fields = normalizeDesktopApprovalEntities(input).entities.flatMap(getDesktopApprovalFields)
  return partitionToolApprovalAlerts(
    Array.isArray(alerts) ? alerts.filter(isAlert) : [],
    fields.map(({ path }) => path)
  )
}

export function toolApprovalAlertPathsMatch(one: FieldPath, other: FieldPath): boolean {
  return pathKey(one) === pathKey(other)
}

function partitionToolApprovalAlerts(alerts: ApprovalAlert[], visiblePaths: FieldPath[]) {
  const visible = new Set(visiblePaths.map(pathKey))
  const isInline = (alert: ApprovalAlert): alert is InputTargetedAlert =>
    isInputTargetedAlert(alert) && visible.has(pathKey(alert.target.path))
  return { inline: alerts.filter(isInline), fallback: alerts.filter((alert) => !isInline(alert)) }
}

/** A path with other items than keys and places equals that of no field, so it needs no test here. */
function isInputTargetedAlert(alert: ApprovalAlert): alert is InputTargetedAlert {
  return isRecord(alert.target) && alert.target.kind === 'input' && Array.isArray(alert.target.path)
}

function pathKey(path: FieldPath): string {
  return JSON.stringify(path)
}

function isAlert(value: unknown): value is ApprovalAlert {
  return isRecord(value) && typeof value.content === 'string'
}
