import { parseArgs } from 'node:util';
import { closeBrowser, openPage } from './harness.ts';

const HELP = `Takes pictures of a view, wide and narrow, and prints the page's problems.

  node --import tsx practice/look.ts SCRIPT [--out screenshots/view] [--html '<main></main>'] [--style game.css]
                                [--size 1300x900 --size 420x900] [--click '#start'] [--wait 300]

SCRIPT is a module that you write for the picture, for example screenshots/demo.ts. It imports a part of a
window and adds its element to the page.`;

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    out: { type: 'string', default: 'screenshots/view' },
    html: { type: 'string', default: '' },
    style: { type: 'string', multiple: true, default: [] },
    size: { type: 'string', multiple: true, default: ['1300x900', '420x900'] },
    click: { type: 'string', multiple: true, default: [] },
    wait: { type: 'string', default: '200' },
    help: { type: 'boolean' },
  },
});
const [script] = positionals;

if (values.help || !script) {
  console.log(HELP);
} else {
  const page = await openPage({
    html: values.html,
    styles: values.style,
    script: `import './${script.replace(/^\.\//, '')}';`,
  });
  for (const selector of values.click) await page.click(selector);
  await new Promise((resolve) => setTimeout(resolve, Number(values.wait)));
  for (const size of values.size) {
    const [width = 1300, height = 900] = size.split('x').map(Number);
    const path = `${values.out}-${size}.png`;
    await page.screenshot(path, { width, height });
    console.log(path);
  }
  for (const problem of page.problems) console.error(problem);
  await closeBrowser();
}
