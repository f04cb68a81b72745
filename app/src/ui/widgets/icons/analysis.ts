// Icons of charts, pivot tables and the analysis of data.
import { ADDED, GRID, REMOVED, SQUARE, TABLE } from './parts.ts'

export const analysis = {
  pivot: `${SQUARE}<path d="M3 8.25h18M8.25 3v18"/><path class="a" d="M12 16.5h4.5V12M14.25 18.75L12 16.5l2.25-2.25M14.25 14.25L16.5 12l2.25 2.25"/>`,
  recPivot: `${SQUARE}<path d="M3 8.25h18M8.25 3v18"/><path class="f a" d="M14.75 9.75l1.4 3.6 3.6 1.4-3.6 1.4-1.4 3.6-1.4-3.6-3.6-1.4 3.6-1.4z"/>`,
  chartCol:
    '<path d="M3 20.25h19.5"/><path class="f a" d="M4.5 10.5H9v9H4.5z"/><path class="f a" opacity="0.75" d="M10.5 4.5H15v15h-4.5z"/><path class="f a" opacity="0.5" d="M16.5 13.5H21v6h-4.5z"/>',
  chartLine: '<path d="M3 3v18h18"/><path class="a" stroke-width="2.2" d="M6 15.75l4.5-6 4.5 3.75L21 5.25"/>',
  addChartPart: `<path d="M3 3v16.5h8.25"/><path class="f a" opacity="0.7" d="M5.25 10.5h3v7.5h-3zM9.75 6h3v7.5h-3zM14.25 8.25h3v3h-3z"/>${ADDED}`,
  deleteChart: `<path d="M3 3v16.5h8.25"/><path class="f a" opacity="0.7" d="M5.25 10.5h3v7.5h-3zM9.75 6h3v7.5h-3zM14.25 8.25h3v3h-3z"/>${REMOVED}`,
  chartData: `${GRID}<path class="f a" d="M11.25 15h2.25v6h-2.25zM15 12h2.25v9H15zM18.75 16.5H21V21h-2.25z"/>`,
  chartCombo:
    '<path d="M3 20.25h19.5"/><path class="f a" opacity="0.6" d="M4.5 13.5H9v6H4.5zM10.5 12H15v7.5h-4.5zM16.5 15H21v4.5h-4.5z"/><path stroke-width="2" d="M4.5 8.25l6-4.5 4.5 3.75 6-4.5"/>',
  chartColStacked:
    '<path d="M3 20.25h19.5"/><path class="f a" d="M4.5 13.5H9v6H4.5zM10.5 10.5H15v9h-4.5zM16.5 15H21v4.5h-4.5z"/><path class="f a" opacity="0.45" d="M4.5 9H9v4.5H4.5zM10.5 4.5H15v6h-4.5zM16.5 12H21v3h-4.5z"/>',
  chartColPercent:
    '<path d="M3 20.25h19.5"/><path class="f a" d="M4.5 12H9v7.5H4.5zM10.5 9H15v10.5h-4.5zM16.5 15H21v4.5h-4.5z"/><path class="f a" opacity="0.45" d="M4.5 4.5H9V12H4.5zM10.5 4.5H15V9h-4.5zM16.5 4.5H21V15h-4.5z"/>',
  chartBarStacked:
    '<path d="M3.75 3v18"/><path class="f a" d="M4.5 4.5h6V9h-6zM4.5 10.5h9V15h-9zM4.5 16.5H9V21H4.5z"/><path class="f a" opacity="0.45" d="M10.5 4.5H15V9h-4.5zM13.5 10.5H21V15h-7.5zM9 16.5h3V21H9z"/>',
  chartBarPercent:
    '<path d="M3.75 3v18"/><path class="f a" d="M4.5 4.5h9V9h-9zM4.5 10.5h12V15h-12zM4.5 16.5H9V21H4.5z"/><path class="f a" opacity="0.45" d="M13.5 4.5H21V9h-7.5zM16.5 10.5H21V15h-4.5zM9 16.5h12V21H9z"/>',
  chartArea: '<path d="M3 3v18h18"/><path class="f a" opacity="0.7" d="M5.25 18.75v-4.5l5.25-6L15 12l6-6.75v13.5z"/>',
  chartDoughnut:
    '<circle cx="12" cy="12" r="9"/><circle cx="12" cy="12" r="3.75"/><path class="a" stroke-width="3.5" d="M12.75 5.5a6.5 6.5 0 0 1 5.75 5.75"/>',
  chartRadar:
    '<path d="M12 2.25l8.25 4.9v9.7L12 21.75l-8.25-4.9v-9.7z"/><path class="a" stroke-width="2" d="M12 6.75l4.5 2.5-.75 5.5L12 17.25l-5.25-2.75.75-5z"/>',
  chartFunnel:
    '<path class="f a" d="M3 4.5h18V9H3z"/><path class="f a" opacity="0.7" d="M6 10.5h12V15H6z"/><path class="f a" opacity="0.5" d="M9 16.5h6V21H9z"/>',
  chartTreemap:
    '<path class="f a" d="M3 3h10.5v18H3z"/><path class="f a" opacity="0.7" d="M15 3h6v9h-6z"/><path class="f a" opacity="0.45" d="M15 13.5h6V21h-6z"/>',
  chartSunburst:
    '<circle cx="12" cy="12" r="9"/><circle class="a" cx="12" cy="12" r="4.5"/><path d="M12 3v4.5M16.5 12H21M8.75 15.25L5.6 18.4"/>',
  chartBox:
    '<path d="M3 21h18"/><path class="a" d="M6 9h4.5v6H6zM6 12h4.5M8.25 5.25V9M8.25 15v2.25M14.25 6h4.5v6.75h-4.5zM14.25 9h4.5M16.5 3v3M16.5 12.75v3.75"/>',
  chartPareto:
    '<path d="M3 20.25h19.5"/><path class="f a" opacity="0.6" d="M4.5 9H9v10.5H4.5zM10.5 13.5H15v6h-4.5zM16.5 16.5H21v3h-4.5z"/><path stroke-width="2" d="M4.5 7.5L12 4.5l9-1.5"/>',
  chartPie:
    '<path d="M10.5 4.5A8.25 8.25 0 1 0 19.5 13.5h-9z"/><path class="f a" d="M13.5 2.25a8.25 8.25 0 0 1 8.25 8.25H13.5z"/>',
  chartBar:
    '<path d="M3.75 3v18"/><path class="f a" d="M4.5 4.5h10.5V9H4.5z"/><path class="f a" opacity="0.75" d="M4.5 10.5H21V15H4.5z"/><path class="f a" opacity="0.5" d="M4.5 16.5H12V21H4.5z"/>',
  chartScatter:
    '<path d="M3 3v18h18"/><circle class="f a" cx="8.25" cy="14.25" r="2"/><circle class="f a" cx="12" cy="8.25" r="2"/><circle class="f a" cx="15.75" cy="13.5" r="2"/><circle class="f a" cx="19.5" cy="5.25" r="2"/>',
  errorBars:
    '<path d="M3 3v18h18"/><path class="a" d="M9 6v9M6.75 6h4.5M6.75 15h4.5M16.5 4.5v7.5M14.25 4.5h4.5M14.25 12h4.5"/><circle class="f a" cx="9" cy="10.5" r="1.75"/><circle class="f a" cx="16.5" cy="8.25" r="1.75"/>',
  chartRec:
    '<path d="M3 20.25h19.5"/><path class="f a" d="M4.5 10.5H9v9H4.5z"/><path class="f a" opacity="0.7" d="M10.5 13.5H15v6h-4.5z"/><path class="f a" opacity="0.5" d="M16.5 12H21v7.5h-4.5z"/><path d="M15 7.5c0-3 4.5-3 4.5-.75 0 1.5-2.25 1.5-2.25 3"/>',
  chartWaterfall:
    '<path d="M3 20.25h19.5"/><path class="f a" d="M4.5 12H8.25v7.5H4.5zM9.75 7.5h3.75V12H9.75z"/><path class="f a" opacity="0.5" d="M15 7.5h3.75v6H15z"/><path class="f a" d="M20.25 13.5H22.5v6h-2.25z"/>',
  chartHist:
    '<path d="M3 20.25h19.5"/><path class="f a" d="M4.5 15h4v4.5h-4zM9 6h4v13.5H9zM13.5 9.75h4v9.75h-4zM18 16.5h4v3h-4z"/>',
  chartMap: '<path d="M3 6l6-2.25L15 6l6-2.25V18l-6 2.25L9 18l-6 2.25z"/><path class="a" d="M9 3.75V18M15 6v14.25"/>',
  chartPivot:
    '<path d="M3 20.25h10.5"/><path class="f a" d="M4.5 10.5h3.75v9H4.5z"/><path class="f a" opacity="0.7" d="M9.75 6h3.75v13.5H9.75z"/><path d="M16.5 6h3.75v9M18 12.75l2.25 2.5 2.25-2.5"/>',
  sparkline:
    '<path d="M2.25 6h19.5v12H2.25z"/><path class="a" stroke-width="2" d="M5.25 14.25l3.5-4.5 3.5 3 3-3.75 3.5 3"/>',
  sparkColumn:
    '<path d="M2.25 6h19.5v12H2.25z"/><path class="f a" d="M5.25 12H8.25v3.75h-3zM10.5 8.25h3v7.5h-3zM15.75 10.5h3v5.25h-3z"/>',
  sparkWinLoss:
    '<path d="M2.25 6h19.5v12H2.25z"/><path class="f a" d="M5.25 8.25H8.25V12h-3zM15.75 8.25h3V12h-3z"/><path class="f" opacity="0.6" d="M10.5 12h3v3.75h-3z"/>',
  slicer: `${SQUARE}<path d="M3 7.5h18M6.75 15h10.5M6.75 18h10.5"/><path class="f a" d="M6 9.75h12V12.5H6z"/>`,
  timeline:
    '<path d="M3 6h18v12H3zM3 10.5h18M7.5 8.25v2.25M12 8.25v2.25M16.5 8.25v2.25"/><path class="f a" d="M7.5 12.75h6.75v3H7.5z"/>',
  analyze:
    '<path d="M3 20.25h18M6 20v-6M10.5 20v-9.5M15 20v-4.5"/><path class="f a" d="M16.5 2.0l1.54 3.96 3.96 1.54-3.96 1.54-1.54 3.96-1.54-3.96-3.96-1.54 3.96-1.54z"/>',
  dataAnalysis:
    '<path d="M3 3v18h18"/><path class="a" stroke-width="2" d="M5.25 17.25c4.5 0 4-11.25 7.25-11.25s2.75 11.25 7.25 11.25"/>',
  solver:
    '<circle cx="12" cy="12" r="9"/><circle cx="12" cy="12" r="4.75"/><circle class="f a" cx="12" cy="12" r="2"/>',
  forecast:
    '<path d="M3 3v18h18"/><path d="M6 16.5l4.5-4.5 3 2.25"/><path class="a" stroke-width="2" stroke-dasharray="3 2.5" d="M14.25 13.5L21 5.25"/>',
  whatIf: `${TABLE}<path d="M3 8.25h18"/><path class="a" stroke-width="1.8" d="M9.75 12c0-1 1-1.6 2.25-1.6s2.25.6 2.25 1.6S12 13.25 12 14.75M12 17.25h.01"/>`,
}
