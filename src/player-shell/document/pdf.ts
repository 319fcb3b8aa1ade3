/** Draws pages as pictures, and binds them into a file. */
import { laidOut } from './pages';
import { PAPER_HEIGHT, PAPER_WIDTH } from './paper';

const QUALITY = 0.92;
/** A4 in points */
const WIDTH_PT = 595.28;
const HEIGHT_PT = 841.89;

/** The parts of a text that stand on one line each. */
function* linesOf(text: Text): Generator<{ words: string; box: DOMRect }> {
  const range = document.createRange();
  let words = '';
  let box: DOMRect | null = null;
  for (let at = 0; at < text.length; at++) {
    range.setStart(text, at);
    range.setEnd(text, at + 1);
    const sign = range.getBoundingClientRect();
    if (!sign.width) continue;
    if (box && sign.top > box.top + box.height / 2) {
      yield { words, box };
      words = '';
      box = null;
    }
    box ??= sign;
    words += text.data[at];
  }
  if (box) yield { words, box };
}

function drawPaper(paper: HTMLElement): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = PAPER_WIDTH;
  canvas.height = Math.round(PAPER_HEIGHT);
  const brush = canvas.getContext('2d')!;
  brush.fillStyle = '#fff';
  brush.fillRect(0, 0, canvas.width, canvas.height);
  const { left, top } = paper.getBoundingClientRect();

  const texts = document.createTreeWalker(paper, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    const { fontWeight, fontSize, fontFamily, color } = getComputedStyle(text.parentElement!);
    brush.font = `${fontWeight} ${fontSize} ${fontFamily}`;
    brush.fillStyle = color;
    for (const { words, box } of linesOf(text)) {
      const { fontBoundingBoxAscent } = brush.measureText(words);
      brush.fillText(words, box.left - left, box.top - top + fontBoundingBoxAscent);
    }
  }
  return canvas;
}

async function toJpeg(canvas: HTMLCanvasElement): Promise<Uint8Array<ArrayBuffer>> {
  const blob = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/jpeg', QUALITY));
  return new Uint8Array(await blob!.arrayBuffer());
}

/** A file with one picture a page. */
export function bind(pictures: Uint8Array<ArrayBuffer>[], width: number, height: number): Blob {
  const parts: BlobPart[] = [];
  const starts: number[] = [];
  let size = 0;
  const write = (part: string | Uint8Array<ArrayBuffer>) => {
    parts.push(part);
    size += part.length;
  };
  const object = (dictionary: string, stream?: string | Uint8Array<ArrayBuffer>) => {
    starts.push(size);
    write(`${starts.length} 0 obj\n<< ${dictionary}${stream ? ` /Length ${stream.length}` : ''} >>\n`);
    if (stream) for (const part of ['stream\n', stream, '\nendstream\n']) write(part);
    write('endobj\n');
  };

  write('%PDF-1.4\n');
  const pages = pictures.map((_, i) => `${3 + 3 * i} 0 R`).join(' ');
  object('/Type /Catalog /Pages 2 0 R');
  object(`/Type /Pages /Count ${pictures.length} /Kids [${pages}]`);
  pictures.forEach((picture, i) => {
    const [content, image] = [4 + 3 * i, 5 + 3 * i];
    const look = `/MediaBox [0 0 ${WIDTH_PT} ${HEIGHT_PT}] /Resources << /XObject << /P ${image} 0 R >> >>`;
    object(`/Type /Page /Parent 2 0 R ${look} /Contents ${content} 0 R`);
    object('', `q ${WIDTH_PT} 0 0 ${HEIGHT_PT} 0 0 cm /P Do Q`);
    const colours = '/ColorSpace /DeviceRGB /BitsPerComponent 8 /Filter /DCTDecode';
    object(`/Type /XObject /Subtype /Image /Width ${width} /Height ${height} ${colours}`, picture);
  });
  const table = size;
  const rows = starts.map(start => `${String(start).padStart(10, '0')} 00000 n \n`).join('');
  write(`xref\n0 ${starts.length + 1}\n0000000000 65535 f \n${rows}`);
  write(`trailer\n<< /Size ${starts.length + 1} /Root 1 0 R >>\nstartxref\n${table}\n%%EOF\n`);
  return new Blob(parts, { type: 'application/pdf' });
}

/** `onPage` hears which page is drawn, and ends the work with false. */
export async function toPdf(
  papers: HTMLElement[],
  onPage: (number: number) => boolean,
): Promise<Blob | null> {
  const pictures: Uint8Array<ArrayBuffer>[] = [];
  for (const paper of papers) {
    if (!onPage(pictures.length + 1)) return null;
    const canvas = await laidOut([paper.cloneNode(true) as HTMLElement], PAPER_WIDTH, desk =>
      drawPaper(desk.firstElementChild as HTMLElement),
    );
    pictures.push(await toJpeg(canvas));
  }
  return bind(pictures, PAPER_WIDTH, Math.round(PAPER_HEIGHT));
}
