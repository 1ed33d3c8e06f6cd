import { Button } from '../controls/Button';

export const Gallery = () => <Button kind="primary">Commit</Button>;
