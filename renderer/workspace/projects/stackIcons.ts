/** One file for each picture, named after its tag. The logos come from Simple Icons (CC0), in colours that suit dark and light. */
const files = import.meta.glob<string>('./stackPictures/*.svg', {
  eager: true,
  query: '?raw',
  import: 'default',
});

const pictures = Object.fromEntries(
  Object.entries(files).map(([path, svg]) => [
    path.slice('./stackPictures/'.length, -'.svg'.length),
    `data:image/svg+xml,${encodeURIComponent(svg.trim())}`,
  ]),
);

export const DEFAULT_PROJECT_ICON = pictures.folder ?? '';

/** The pictures by the tag of a stack. Some tags have none. */
export const STACK_ICONS: Readonly<Record<string, string | undefined>> = {
  ...pictures,
  'react-native': pictures.expo,
  flutter: pictures.dart,
  rails: pictures.ruby,
};
