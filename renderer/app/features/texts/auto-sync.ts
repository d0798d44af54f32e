/** What the switch of automatic sync is called, in the setup and in the settings. */
export const AUTO_SYNC = { title: 'Sync all CRM contacts automatically', description: 'Includes people added to the CRM later.' }
