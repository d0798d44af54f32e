import { spawnSync } from 'node:child_process'

/** Whether a test may act as root or as another user, without a question. CI may. */
export const maySudo = spawnSync('sudo', ['-n', 'true']).status === 0
