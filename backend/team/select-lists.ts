/*
 * Builds the choices with ids derived from their texts, so that other code can name a choice
 * through choiceId without searching the lists.
 */
import { stableId } from './stable-id.ts'

/** The values from which the team chooses for some fields of an account. */
export const selectLists = {
  tier: selectList('tier', ['Enterprise', 'Mid-market'], ['Key account']),
  accountStage: selectList('account stage', ['Prospect', 'Customer', 'Former customer']),
  shiftPattern: selectList('shift pattern', ['Late', 'Night', 'Weekend', 'On call'])
}

/**
 * The list's name is no part of the id, so equal texts in two lists would share one. Rewording a
 * choice gives it a new id.
 */
export function choiceId(display_value: string): string {
  return stableId(`choice ${display_value}`)
}

function selectList(name: string, active: string[], retired: string[] = []) {
  const values = (texts: string[], status: string) => texts.map((display_value) => ({ id: choiceId(display_value), display_value, status }))
  return { id: stableId(`select list ${name}`), select_list_values: [...values(active, 'ACTIVE'), ...values(retired, 'INACTIVE')] }
}
