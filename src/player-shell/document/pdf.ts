/** Draws pages as pictures, and binds them into a file. */
import { laidOut } from './pages';
import { PAPER_HEIGHT, PAPER_WIDTH } from './paper';

const QUALITY = 0.92;
/** A4 in points */
const WIDTH_PT = 595.28;
const HEIGHT_PT = 841.89;

type Brush = CanvasRenderingContext2D;

/** A sign may consist of several characters. */
const signs = new Intl.Segmenter();

/** Each sign goes where the page has it: a whole line, drawn at once, would be spaced anew. */
function drawText(brush: Brush, text: Text, origin: DOMRect): void {
  // The walker in drawPaper only yields text below the paper, so a parent element is always there
  // to take the style from.
  const { fontWeight, fontSize, fontFamily, color } = getComputedStyle(text.parentElement!);
  brush.font = `${fontWeight} ${fontSize} ${fontFamily}`;
  brush.fillStyle = color;
  // fillText places text by its baseline, while the rectangles below give the top of a sign. The
  // ascent bridges the two.
  const { fontBoundingBoxAscent: ascent } = brush.measureText(text.data);
  const range = document.createRange();
  for (const { segment, index } of signs.segment(text.data)) {
    // Segment indexes and range offsets both count UTF-16 units, so they fit each other: an emoji
    // of two units at index 3 spans 3 to 5.
    range.setStart(text, index);
    range.setEnd(text, index + segment.length);
    const { left, top, width } = range.getBoundingClientRect();
    // Signs without width, such as collapsed line breaks in the markup, take no room on the page
    // and are left out.
    if (width) brush.fillText(segment, left - origin.left, top - origin.top + ascent);
  }
}

function drawPaper(paper: HTMLElement): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = PAPER_WIDTH;
  // A canvas has whole pixels only. toPdf passes the same rounded height to bind, and the two must
  // agree, since the file states the size of each picture.
  canvas.height = Math.round(PAPER_HEIGHT);
  const brush = canvas.getContext('2d')!;
  // JPEG knows no transparency: without this ground the empty parts of the page would turn black.
  brush.fillStyle = '#fff';
  brush.fillRect(0, 0, canvas.width, canvas.height);
  const origin = paper.getBoundingClientRect();

  const texts = document.createTreeWalker(paper, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) drawText(brush, texts.currentNode as Text, origin);
  for (const rule of paper.querySelectorAll('hr')) {
    const { left, top, width, height } = rule.getBoundingClientRect();
    brush.fillStyle = getComputedStyle(rule).backgroundColor;
    brush.fillRect(left - origin.left, top - origin.top, width, height);
  }
  return canvas;
}

async function toJpeg(canvas: HTMLCanvasElement): Promise<Uint8Array<ArrayBuffer>> {
  const blob = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/jpeg', QUALITY));
  if (!blob) throw new Error('The picture has no content');
  return new Uint8Array(await blob.arrayBuffer());
}

/** A file with one picture a page. */
function bind(pictures: Uint8Array<ArrayBuffer>[], width: number, height: number): Blob {
  const parts: BlobPart[] = [];
  const starts: number[] = [];
  let size = 0;
  // `size` is the byte offset in the file. Strings count by their length, which equals their bytes
  // only while they are plain ASCII, so no text of a document may be written here.
  const write = (part: string | Uint8Array<ArrayBuffer>) => {
    parts.push(part);
    size += part.length;
  };
  const object = (dictionary: string, stream?: string | Uint8Array<ArrayBuffer>) => {
    // An object's number is its place in `starts`, so the order of the calls numbers the objects
    // from 1. The offset is taken before anything of the object is written.
    starts.push(size);
    write(`${starts.length} 0 obj\n<< ${dictionary}${stream ? ` /Length ${stream.length}` : ''} >>\n`);
    if (stream) for (const part of ['stream\n', stream, '\nendstream\n']) write(part);
    write('endobj\n');
  };

  write('%PDF-1.4\n');
  // Objects 1 and 2 are the catalog and the page list; then each page takes three. Two pages give
  // `3 0 R 6 0 R`, with contents in 4 and 7 and pictures in 5 and 8.
  const pages = pictures.map((_, i) => `${3 + 3 * i} 0 R`).join(' ');
  object('/Type /Catalog /Pages 2 0 R');
  object(`/Type /Pages /Count ${pictures.length} /Kids [${pages}]`);
  pictures.forEach((picture, i) => {
    const [content, image] = [4 + 3 * i, 5 + 3 * i];
    const look = `/MediaBox [0 0 ${WIDTH_PT} ${HEIGHT_PT}] /Resources << /XObject << /P ${image} 0 R >> >>`;
    object(`/Type /Page /Parent 2 0 R ${look} /Contents ${content} 0 R`);
    // A picture is drawn into a square of one by one; the matrix stretches it over the whole
    // sheet.
    object('', `q ${WIDTH_PT} 0 0 ${HEIGHT_PT} 0 0 cm /P Do Q`);
    const colours = '/ColorSpace /DeviceRGB /BitsPerComponent 8 /Filter /DCTDecode';
    object(`/Type /XObject /Subtype /Image /Width ${width} /Height ${height} ${colours}`, picture);
  });
  // The trailer must point at the xref table, so its offset is kept before the table is written.
  const table = size;
  // Readers find a row by calculation, so each must have exactly 20 bytes, the space before the
  // line break included.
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
    // Asked before each page, counting from 1. A stop gives null, never a file with some of the
    // pages.
    if (!onPage(pictures.length + 1)) return null;
    // The copy is what gets laid out and drawn, so the paper itself stays where it is shown.
    const copy = paper.cloneNode(true) as HTMLElement;
    pictures.push(await toJpeg(laidOut([copy], PAPER_WIDTH, () => drawPaper(copy))));
  }
  return bind(pictures, PAPER_WIDTH, Math.round(PAPER_HEIGHT));
}
