/** The parts of the error-reporting client that the page uses; the build leaves out the rest. */
export { breadcrumbsIntegration, captureException, captureMessage, init, setTags } from '@sentry/browser'
