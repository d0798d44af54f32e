/** A web page with one bar chart. It names the chart library as a generated page would; the app supplies its own copy. */
export function chartPage(title: string, unit: string, bars: { label: string; value: number }[]): string {
  const content = JSON.stringify({ title, unit, bars }).replaceAll('<', '\\u003c')
  return `<!doctype html>
<html>
  <head><meta charset="utf-8"><script src="https://cdn.jsdelivr.net/npm/chart.js@4"></script></head>
  <body style="margin: 0; padding: 16px; box-sizing: border-box; height: 100vh">
    <canvas></canvas>
    <script>
      const { title, unit, bars } = ${content}
      const canvas = document.querySelector('canvas')
      canvas.ariaLabel = title
      Chart.defaults.color = '#8a8f98'
      Chart.defaults.borderColor = '#8a8f9833'
      new Chart(canvas, {
        type: 'bar',
        data: { labels: bars.map((bar) => bar.label), datasets: [{ label: unit, data: bars.map((bar) => bar.value), backgroundColor: '#4f7df3', borderRadius: 4 }] },
        options: { maintainAspectRatio: false }
      })
    </script>
  </body>
</html>`
}
