#version 450
// For passes that only draw depth.
void main() {}
