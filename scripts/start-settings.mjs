const ownNames = Object.keys(process.env).filter((name) => name.startsWith('KIROA_'))

/**
 * The settings that this start was given, as JSON. The app writes them into the desktop's entries, which hand them back: what else
 * stands in the environment then may be that of an app that has ended, such as the address of its development backend.
 */
export const startSettings =
  process.env.KIROA_START_SETTINGS ?? JSON.stringify(Object.fromEntries(ownNames.map((name) => [name, process.env[name]])))

for (const name of ownNames) delete process.env[name]
Object.assign(process.env, JSON.parse(startSettings))
