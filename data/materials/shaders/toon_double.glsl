// The same for thin things that are seen from both sides: leaves, cloth, paper.
like materials/shaders/toon
draw both_faces
