/** Average norms for a private house, each with where it comes from. Lengths are metres. */
export const NORM = {
  /** Concrete left in the mixer and the pump, and lost in an uneven trench: the usual 3 % on an order. */
  concreteLoss: 1.03,
  /** Breakage and cutting of blocks, bricks and boards: the usual 5 % on an order. */
  cutting: 1.05,
  /** Off-cuts of tiles, flooring, wallpaper and siding: makers advise 7 to 10 % for straight laying. */
  finishCutting: 1.08,
  /** Overlaps of sheet roofing, by useful against full width; hips are cut on the slant and lose more. */
  roofLaps: 1.08,
  hipLaps: 1.15,
  /** Roll materials overlap by 100 to 150 mm in a metre. */
  rollLaps: 1.15,
  /** Loose sand settles by about a seventh under a plate compactor. */
  sandSettling: 1.15,

  /** Topsoil is stripped a metre around the house; ground is graded 3 m around it, for blind area and access. */
  topsoilMargin: 1,
  gradingMargin: 3,
  /** An earth slope that stands by itself runs 1.5 m for each metre of height. */
  slopeRun: 1.5,
  /** Room for formwork and a worker on each side of concrete. */
  workingSpace: 0.3,
  /** The sand bed under a strip, and under a slab: common practice on heaving ground. */
  stripBed: 0.2,
  slabBed: 0.3,
  /** A slab reaches past the walls' axes, as the plan draws it. */
  slabRim: 0.3,
  /** The beam that ties the pile heads is 400 mm square, as the section draws it. */
  grillage: 0.4,

  /** Tonnes of steel in a cubic metre: a strip with four to six bars and stirrups; a slab with two meshes of 12 mm at 200. */
  stripSteel: 0.06,
  slabSteel: 0.085,
  /** Steps before a door are a cast slab of 200 mm, with its treads. */
  stepSlab: 0.2,
  /** A cast floor is 200 mm thick, as the section draws it, and carries about 100 kg of steel in a cubic metre. */
  floorThickness: 0.2,
  floorSteel: 0.1,
  /** Joists of 100 × 200 mm every 600 mm, in cubic metres for a square metre. */
  joists: 0.034,

  /** Bags of 25 kg for a cubic metre of blocks, at joints of 2 to 3 mm: the makers' figure with loss. */
  glueBags: 1.2,
  /** Bricks of 250 × 120 × 65 mm in a cubic metre of masonry, and in a square metre of facing, with 10 mm joints. */
  bricksInCube: 394,
  bricksInFace: 51,
  /** Mortar in a cubic metre of masonry: the standard figure for brick; large ceramic blocks have bed joints only. */
  brickMortar: 0.24,
  ceramicMortar: 0.06,
  /** Studs of 50 × 150 mm every 600 mm with plates and headers, in cubic metres for a square metre of wall. */
  studs: 0.025,

  /** Rafters of 50 × 200 mm every 600 mm with wall plate and battens, in cubic metres for a square metre of slope. */
  roofTimber: 0.035,
  /** A downpipe of 100 mm serves about 10 m of gutter; a roof drain about 100 m², and a roof has at least two. */
  gutterPerDownpipe: 10,
  roofPerDrain: 100,

  /** Wiring rules ask for a socket to every 4 m² of floor; a light serves about 10 m². */
  areaPerSocket: 4,
  areaPerLight: 10,
  /** Cable from the panel to one point, with its drops: electricians' rule of thumb for a house. */
  cablePerPoint: 9,
  /** Cold and hot water, and waste pipe, for one bathroom or the kitchen: plumbers' rule of thumb. */
  waterPerRoom: 16,
  wastePerRoom: 7,
  /** Flow and return from a manifold to one radiator. */
  pipePerRadiator: 14,
  /** Supply and extract ducts of a system with heat recovery, for a square metre of floor. */
  ductPerArea: 0.6,
} as const;

/** Square metres of tiled warm floor and of tiled wall that each bathroom brings. */
export const ARCH_BATH_FLOOR = 5;
export const ARCH_BATH_WALL = 25;
