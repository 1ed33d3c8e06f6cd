import './dragGhost.css';

const TERMINAL = [
  'M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2z',
  'm7 11 2-2-2-2',
  'M11 13h4',
];
const SVG = 'http://www.w3.org/2000/svg';

function terminalIcon(): SVGElement {
  const icon = document.createElementNS(SVG, 'svg');
  icon.setAttribute('viewBox', '0 0 24 24');
  icon.setAttribute('class', 'icon');
  for (const d of TERMINAL) {
    const path = document.createElementNS(SVG, 'path');
    path.setAttribute('d', d);
    icon.append(path);
  }
  return icon;
}

/** Shows a small chip with the name at the pointer, instead of a picture of the whole pane or row. */
export function setDragGhost(
  { dataTransfer }: Pick<DragEvent, 'dataTransfer'>,
  title: string,
): void {
  const ghost = document.createElement('div');
  ghost.className = 'drag-ghost float';
  const name = document.createElement('span');
  name.className = 'cut';
  name.textContent = title;
  ghost.append(terminalIcon(), name);
  document.body.append(ghost);
  dataTransfer?.setDragImage(ghost, -12, -10);
  // By then the browser has taken its picture of the chip.
  setTimeout(() => ghost.remove());
}
