// What a test doesn't answer itself would be asked of a backend that happens to run on this machine.
globalThis.fetch = () => Promise.reject(new TypeError('There is no network in tests of pages.'))
