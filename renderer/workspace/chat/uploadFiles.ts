import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';

export interface UploadedFile {
  readonly name: string;
  readonly path: string;
}

function readBase64(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,/, ''));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}

/** One after the other: each is whole in memory while it travels. What could not be sent is left out. */
export async function uploadFiles(files: Iterable<File>): Promise<UploadedFile[]> {
  const uploaded: UploadedFile[] = [];
  for (const file of files) {
    const content = await readBase64(file).catch(() => undefined); // a folder has no content
    if (content === undefined) continue;
    const answer = await ask(bridge.fs?.upload?.(file.name, content), 'Could not upload the file.');
    if (answer.success && answer.path) uploaded.push({ name: file.name, path: answer.path });
  }
  return uploaded;
}
