// The package's exports leave out its browser build.
export { default as CHART_JS_RUNTIME } from '../../../../../../node_modules/chart.js/dist/chart.umd.min.js?raw'
