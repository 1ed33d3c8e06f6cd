/** Work that goes on. With a label it speaks for itself; beside a word it is decoration. */
export const Spinner = ({ label }: { label?: string }) =>
  label ? (
    <i className="spinner" role="img" aria-label={label} />
  ) : (
    <i className="spinner" aria-hidden />
  );
