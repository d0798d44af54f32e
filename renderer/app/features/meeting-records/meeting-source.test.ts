/*
 * Checks the source that a meeting gets from its data: a voice platform wins over a recording, a
 * picture makes a recording a plain meeting, and an empty picture address counts as no picture.
 */
import { expect, it } from 'vitest'
import type { Meeting } from '#packages/openapi-client/operations/index.ts'
import { getMeetingSourceDetails } from './meeting-source.ts'

it.each<[Partial<Meeting>, string]>([
  [{ meeting_platform: 'voice', is_recorded: true }, 'phone'],
  [{}, 'meeting'],
  [{ is_recorded: true, pre_signed_sprite_url: 'https://pictures.test/1' }, 'meeting'],
  [{ is_recorded: true, pre_signed_sprite_url: '', origin_platform: 'MOBILE' }, 'mobile'],
  [{ is_recorded: true, origin_platform: 'DESKTOP' }, 'desktop'],
  [{ is_recorded: true }, 'recording']
])('takes %j for a %s', (data, source) => {
  expect(getMeetingSourceDetails({ data: { id: 'm', ...data } }).source).toBe(source)
})
