import { bridge } from './bridge';

const base64Of = (file: File) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,/, ''));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });

/** Brings files of this computer to the host, one after the other. What did not get there is left out. */
export async function uploadFiles(
  files: readonly File[],
): Promise<{ readonly name: string; readonly path: string }[]> {
  const uploaded: { name: string; path: string }[] = [];
  for (const file of files) {
    try {
      const answer = await bridge.fs?.upload?.(file.name, await base64Of(file));
      if (answer?.success) uploaded.push({ name: file.name, path: answer.path });
    } catch {
      // The caller sees by the answer which files are missing.
    }
  }
  return uploaded;
}
