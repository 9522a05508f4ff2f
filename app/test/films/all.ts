// The studios come first: one slide's film is cut from theirs.
import './studios.ts';
import './slides.ts';
